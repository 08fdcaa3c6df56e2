import { asTyped } from '#ui/controls/as-typed.ts'
import { TextField } from '#ui/controls/text-field.tsx'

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
    <TextField
      label={label}
      hint={hint}
      required
      maxLength={80}
      {...asTyped}
      disabled={disabled}
      value={value}
      mend={(text) => text.toLowerCase().replaceAll(' ', '-')}
      onChange={set}
      // The blank after the last word.
      onBlur={() => value.endsWith('-') && set(value.replace(/-+$/, ''))}
    />
  )
}
