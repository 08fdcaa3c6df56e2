import { type ComponentPropsWithRef, useState } from 'react'
import { TextInput } from './text-input.tsx'

interface NumberInputProps extends Omit<ComponentPropsWithRef<'input'>, 'value' | 'onChange'> {
  value: number
  onChange: (value: number) => void
  min?: number
  max?: number
  step?: number | 'any'
}

/** Reports every number while it is typed. What is no number counts as none once the field is left. */
export function NumberInput({ value, onChange, min = 0, max = 9999, step = 1, ...rest }: NumberInputProps) {
  const [typed, setTyped] = useState<{ text: string; value: number }>()
  const read = (text: string) => (text.trim() === '' ? NaN : Number(text))
  return (
    <TextInput
      type="number"
      // The phone's number pad has no minus.
      {...(min >= 0 && { inputMode: step === 'any' ? 'decimal' : 'numeric' })}
      {...{ min, max, step }}
      {...rest}
      // Another value than the typed one came from elsewhere.
      value={typed?.value === value ? typed.text : value}
      onChange={({ currentTarget }) => {
        const text = currentTarget.value
        const number = read(text)
        const isNumber = Number.isFinite(number)
        setTyped({ text, value: isNumber ? number : value })
        if (isNumber) onChange(number)
      }}
      onBlur={() => {
        if (typed && !Number.isFinite(read(typed.text))) onChange(0)
        setTyped(undefined)
      }}
      // Scrolling past a field must not change it.
      onWheel={({ currentTarget }) => currentTarget.blur()}
    />
  )
}
