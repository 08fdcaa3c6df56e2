import type { ReactNode } from 'react'
import { formatCopper } from '#model/base/money/money-text.ts'
import { FormField } from '#ui/controls/form-field.tsx'
import { CoinInput } from '#ui/money/money-input.tsx'

interface CopperFieldProps {
  label: ReactNode
  value: number
  onChange: (value: number) => void
  max?: number
  hint?: (copper: number) => string
}

/** An amount of copper, with the coins that it makes below it. */
export function CopperField({ label, hint = formatCopper, ...rest }: CopperFieldProps) {
  return (
    <FormField label={label} hint={hint(rest.value)}>
      <CoinInput {...rest} />
    </FormField>
  )
}
