import type { ComponentPropsWithRef } from 'react'
import { TextInput } from './text-input.tsx'
import { useNumberDraft } from './use-number-draft.ts'

interface NumberInputProps extends Omit<ComponentPropsWithRef<'input'>, 'value' | 'onChange' | 'onBlur'> {
  value: number
  onChange: (value: number) => void
  min?: number
  max?: number
  step?: number | 'any'
}

/** Reports every number while it is typed. What is no number counts as none once the field is left. */
export function NumberInput({ value, onChange, min = 0, max = 9999, step = 1, ...rest }: NumberInputProps) {
  const draft = useNumberDraft(value, onChange)
  return (
    <TextInput
      type="number"
      // The phone's number pad has no minus.
      {...(min >= 0 && { inputMode: step === 'any' ? 'decimal' : 'numeric' })}
      {...{ min, max, step }}
      {...rest}
      value={draft.value}
      onChange={({ currentTarget }) => draft.onChange(currentTarget.value)}
      onBlur={draft.onBlur}
      // Scrolling past a field must not change it.
      onWheel={({ currentTarget }) => currentTarget.blur()}
    />
  )
}
