import type { Purse } from '#model/records/characters/purse.ts'
import { FormField } from '#ui/controls/form-field.tsx'
import { PurseOptions, PurseSelect } from '#ui/controls/purse-select.tsx'
import { Select } from '#ui/controls/select.tsx'

interface AccountSelectProps {
  label: string
  purses: readonly Purse[]
  value: string
  onChange: (purseId: string) => void
  /** Stands for no account of the campaign. */
  none?: string
  disabled?: boolean
}

export function AccountSelect({ label, purses, value, onChange, none, disabled }: AccountSelectProps) {
  return (
    <FormField label={label}>
      {none ? (
        <Select value={value} disabled={disabled} onChange={({ currentTarget }) => onChange(currentTarget.value)}>
          <option value="">{none}</option>
          <PurseOptions purses={purses} />
        </Select>
      ) : (
        <PurseSelect prompt="Choose an account" purses={purses} value={value} disabled={disabled} onChange={onChange} />
      )}
    </FormField>
  )
}
