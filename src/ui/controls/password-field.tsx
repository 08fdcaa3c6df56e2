import type { ComponentPropsWithRef } from 'react'
import { FormField } from './form-field.tsx'
import { TextInput } from './text-input.tsx'

interface PasswordFieldProps extends Omit<ComponentPropsWithRef<'input'>, 'type' | 'value' | 'onChange'> {
  label: string
  value: string
  onChange: (value: string) => void
  /** Tells password managers whether to fill in the known password or to offer a new one. */
  autoComplete: 'current-password' | 'new-password' | 'off'
}

export function PasswordField({ label, onChange, ...rest }: PasswordFieldProps) {
  return (
    <FormField label={label}>
      <TextInput {...rest} type="password" onChange={({ currentTarget }) => onChange(currentTarget.value)} />
    </FormField>
  )
}
