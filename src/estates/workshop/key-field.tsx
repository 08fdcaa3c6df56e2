import { asTyped } from '#ui/controls/as-typed.ts'
import { FormField } from '#ui/controls/form-field.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'

interface KeyFieldProps {
  label: string
  value: string
  set: (key: string) => void
  hint?: string | undefined
  disabled?: boolean
}

/** What other records call this one: a name without capitals and spaces, which phones like to put in. */
export function KeyField({ label, value, set, hint, disabled }: KeyFieldProps) {
  return (
    <FormField label={label} hint={hint}>
      <TextInput
        required
        maxLength={80}
        {...asTyped}
        disabled={disabled}
        value={value}
        onChange={({ currentTarget }) => set(currentTarget.value.toLowerCase().replaceAll(' ', '-'))}
        // The blank after the last word.
        onBlur={() => value.endsWith('-') && set(value.replace(/-+$/, ''))}
      />
    </FormField>
  )
}
