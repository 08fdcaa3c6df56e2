import type { Purse } from '#model/records/characters/purse.ts'
import { FormField } from '#ui/controls/form-field.tsx'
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
      <Select value={value} disabled={disabled} onChange={({ currentTarget }) => onChange(currentTarget.value)}>
        {none && <option value="">{none}</option>}
        {purses.map(({ id, name }) => (
          <option key={id} value={id}>
            {name}
          </option>
        ))}
      </Select>
    </FormField>
  )
}
