import type { ComponentProps, ReactNode } from 'react'
import { FormField } from './form-field.tsx'
import { TextArea } from './text-area.tsx'
import { TextInput } from './text-input.tsx'

type Named<Props> = Omit<Props, 'onChange'> & {
  label: ReactNode
  hint?: ReactNode
  onChange: (text: string) => void
}

export function TextField({ label, hint, onChange, ...rest }: Named<ComponentProps<typeof TextInput>>) {
  return (
    <FormField label={label} hint={hint}>
      <TextInput {...rest} onChange={({ currentTarget }) => onChange(currentTarget.value)} />
    </FormField>
  )
}

export function LongTextField({ label, hint, onChange, ...rest }: Named<ComponentProps<typeof TextArea>>) {
  return (
    <FormField label={label} hint={hint}>
      <TextArea {...rest} onChange={({ currentTarget }) => onChange(currentTarget.value)} />
    </FormField>
  )
}
