import { FormField } from '#ui/controls/form-field.tsx'
import { NumberInput } from '#ui/controls/number-input.tsx'
import { TextField } from '#ui/controls/text-field.tsx'

interface NumberFieldProps {
  label: string
  value: number
  onChange: (value: number) => void
  min?: number
  max?: number
  step?: number
}

export function NumberField({ label, max = 1_000_000_000, ...rest }: NumberFieldProps) {
  return (
    <FormField label={label}>
      <NumberInput required max={max} {...rest} />
    </FormField>
  )
}

/** Why the DM changes something, for the campaign's history. */
export function ReasonField(props: { label: string; value: string; onChange: (reason: string) => void }) {
  return <TextField required maxLength={2000} {...props} />
}
