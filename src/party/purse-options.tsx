/** The entries of a select that chooses among purses. */
export function PurseOptions({ purses }: { purses: readonly { id: string; name: string }[] }) {
  return purses.map(({ id, name }) => (
    <option key={id} value={id}>
      {name}
    </option>
  ))
}
