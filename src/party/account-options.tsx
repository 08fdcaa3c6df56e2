/** The entries of a select that chooses among accounts. */
export function AccountOptions({ accounts }: { accounts: readonly { id: string; name: string }[] }) {
  return accounts.map(({ id, name }) => (
    <option key={id} value={id}>
      {name}
    </option>
  ))
}
