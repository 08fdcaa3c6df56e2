import type { ReactNode } from 'react'
import { maxCopper } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { FormField } from '#ui/controls/form-field.tsx'
import { NumberInput } from '#ui/controls/number-input.tsx'
import { CoinInput } from '#ui/money/money-input.tsx'

interface NumberFieldProps {
  label: ReactNode
  value: number
  onChange: (value: number) => void
  min?: number
  max?: number
  hint?: ReactNode
}

/** A whole number that never leaves its range. */
export function WholeField({ label, value, onChange, min = 0, max = maxCopper, hint }: NumberFieldProps) {
  return (
    <FormField label={label} hint={hint}>
      <NumberInput {...{ min, max, value }} onChange={onChange} />
    </FormField>
  )
}

/** An amount of copper, with the coins that it makes below it. */
export function CopperField({
  label,
  hint = formatCopper,
  ...rest
}: Omit<NumberFieldProps, 'hint'> & { hint?: (copper: number) => string }) {
  return (
    <FormField label={label} hint={hint(rest.value)}>
      <CoinInput {...rest} />
    </FormField>
  )
}
