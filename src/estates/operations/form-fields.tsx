import { maxCopper } from '#model/base/money/coins.ts'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { NumberInput } from '#ui/controls/number-input.tsx'
import { type SearchOptions, SearchSelect } from '#ui/controls/search-select.tsx'

interface NumberFieldProps {
  label: string
  value: number
  set: (value: number) => void
  min?: number
  max?: number
  step?: number | 'any'
}

export function NumberField({ label, value, set, min = 0, max = maxCopper, step = 1 }: NumberFieldProps) {
  return (
    <FormField label={label}>
      <NumberInput required {...{ value, min, max, step }} onChange={set} />
    </FormField>
  )
}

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
  return <RecordField required {...rest} options={purses} />
}
