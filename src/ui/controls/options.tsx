import type { Option } from '#model/records/option-lists.ts'

/** The options of a native select. */
export function Options({ of }: { of: readonly Option[] }) {
  return of.map(({ value, label }) => (
    <option key={value} value={value}>
      {label}
    </option>
  ))
}
