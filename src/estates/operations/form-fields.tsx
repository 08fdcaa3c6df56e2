/*
 * Wraps the shared controls for the property forms: a caller hands in the current value and gets
 * the bare new one back through `set`.
 */
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { type SearchOptions, SearchSelect } from '#ui/controls/search-select.tsx'

interface TickBoxProps {
  label: string
  checked: boolean
  set: (checked: boolean) => void
}

export function TickBox({ label, checked, set }: TickBoxProps) {
  return <CheckboxRow label={label} checked={checked} onChange={(next) => set(next)} />
}

interface RecordFieldProps<Value extends string> {
  label: string
  value: Value | ''
  options: SearchOptions<Value>
  set: (value: Value) => void
  placeholder?: string
  disabled?: boolean
  required?: boolean
}

/** A choice among records, found by typing. */
export function RecordField<Value extends string>({ set, ...rest }: RecordFieldProps<Value>) {
  // `rest` carries the label on to SearchSelect too, so the visible copy is hidden from screen
  // readers and isn't read twice.
  return (
    <div className="field">
      <span className="label" aria-hidden>
        {rest.label}
      </span>
      <SearchSelect {...rest} onChange={set} />
    </div>
  )
}

interface PurseFieldProps extends Pick<RecordFieldProps<string>, 'label' | 'value' | 'set'> {
  purses: readonly { id: string; name: string }[]
}

/** Who pays or gets something; nothing is sent before somebody is chosen. */
export function PurseField({ purses, ...rest }: PurseFieldProps) {
  // `required` stands before the spread, but the props picked above have no `required` that could
  // undo it.
  return <RecordField required {...rest} options={purses} />
}
