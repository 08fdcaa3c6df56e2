/*
 * Lets a form pick one of the given purses by its id, with or without the choice of no account.
 */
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

/**
 * Only a text for none makes the choice optional; otherwise the select is required and starts from
 * a prompt.
 */
export function AccountSelect({ label, purses, value, onChange, none, disabled }: AccountSelectProps) {
  return (
    <FormField label={label}>
      {none ? (
        <Select none={none} options={purses} value={value} disabled={disabled} onChange={onChange} />
      ) : (
        <Select
          required
          prompt="Choose a purse"
          options={purses}
          value={value}
          disabled={disabled}
          onChange={onChange}
        />
      )}
    </FormField>
  )
}
