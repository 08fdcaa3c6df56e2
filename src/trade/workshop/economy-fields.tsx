import { FormField } from '#ui/controls/form-field.tsx'
import { NumberInput } from '#ui/controls/number-input.tsx'
import { TextArea } from '#ui/controls/text-area.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'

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

interface TextFieldProps {
  label: string
  value: string
  onChange: (value: string) => void
  maxLength: number
  pattern?: string
  title?: string
  disabled?: boolean
}

export function TextField({ label, onChange, ...rest }: TextFieldProps) {
  return (
    <FormField label={label}>
      <TextInput required {...rest} onChange={({ currentTarget }) => onChange(currentTarget.value)} />
    </FormField>
  )
}

/** Up to 4,000 characters, or none. */
export function LongTextField({ label, value, onChange }: Pick<TextFieldProps, 'label' | 'value' | 'onChange'>) {
  return (
    <FormField label={label}>
      <TextArea
        rows={3}
        maxLength={4000}
        value={value}
        onChange={({ currentTarget }) => onChange(currentTarget.value)}
      />
    </FormField>
  )
}

/** Why the DM changes something, for the campaign's history. */
export function ReasonField(props: Pick<TextFieldProps, 'label' | 'value' | 'onChange'>) {
  return <TextField {...props} maxLength={2000} />
}
