import type { ComponentPropsWithRef } from 'react'
import { asTyped } from './as-typed.ts'
import { FormField } from './form-field.tsx'
import { TextInput } from './text-input.tsx'

interface PasswordFieldProps extends Omit<ComponentPropsWithRef<'input'>, 'type' | 'value' | 'onChange'> {
  label: string
  value: string
  onChange: (value: string) => void
}

/**
 * For the password of a campaign and its saves. Browsers know one password for each person and site, the account's: they
 * would fill it in here, replace it by this one, or open a campaign to whoever its DM has lent the device to. So it is none
 * for them, and is only typed.
 */
export function PasswordField({ label, ...rest }: PasswordFieldProps) {
  return (
    <FormField
      label={label}
      // Behind the dots, nobody sees that a Japanese or Russian keyboard is still on: another device may write Latin letters.
      hint={/(?!\p{Script=Latin})\p{L}/u.test(rest.value) && 'Your keyboard isn’t writing Latin letters.'}
    >
      <TextInput
        {...asTyped}
        // Phones write Latin letters then, as for any password, and not what a Japanese keyboard makes of them unseen.
        inputMode="email"
        {...rest}
        className="[-webkit-text-security:disc]"
      />
    </FormField>
  )
}
