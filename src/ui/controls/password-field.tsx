import type { ComponentPropsWithRef } from 'react'
import { getActiveCampaign } from '#storage/state/active-campaign.ts'
import { asTyped } from './as-typed.ts'
import { FormField } from './form-field.tsx'
import { TextInput } from './text-input.tsx'

interface PasswordFieldProps extends Omit<ComponentPropsWithRef<'input'>, 'type' | 'value' | 'onChange'> {
  label: string
  value: string
  onChange: (value: string) => void
  /** Whether password managers fill in the known password, offer a new one, or leave it to whoever types. */
  autoComplete: 'current-password' | 'new-password' | 'off'
}

/** Browsers fill in whatever is a password, also where it keeps out whoever has the device: so this is none for them. */
const typedOnly = { ...asTyped, type: 'text', className: '[-webkit-text-security:disc]' } as const

/** For the password of a campaign and its saves. */
export function PasswordField({ label, onChange, ...rest }: PasswordFieldProps) {
  const isKept = rest.autoComplete !== 'off'
  return (
    <>
      {/* Without a user name of its own, browsers take it for the account's password: they fill in that, or replace it. */}
      {isKept && <input hidden readOnly autoComplete="username" value={getActiveCampaign().name} />}
      <FormField label={label}>
        <TextInput
          {...rest}
          {...(isKept ? { type: 'password' } : typedOnly)}
          onChange={({ currentTarget }) => onChange(currentTarget.value)}
        />
      </FormField>
    </>
  )
}
