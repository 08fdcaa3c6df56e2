import { type ReactNode, useId } from 'react'
import { formatCopper } from '#model/base/money/money-text.ts'
import { FormField } from '../controls/form-field.tsx'
import { CoinInput } from './coin-input.tsx'

export interface CoinAmountFieldProps {
  label: ReactNode
  /** Whole copper; empty while nothing readable stands in the field. */
  value: string
  onChange: (copper: string) => void
  min?: number
  max?: number
  required?: boolean
  disabled?: boolean
  onBlur?: () => void
}

/** An amount of money with its name, and the coins that it makes below it. */
export function CoinAmountField({ label, required = true, ...rest }: CoinAmountFieldProps) {
  const echo = useId()
  const copper = Number(rest.value)
  return (
    <div className="grid gap-1">
      <FormField label={label}>
        <CoinInput
          placeholder="1 gp 5 sp"
          required={required}
          aria-describedby={copper > 0 ? echo : undefined}
          {...rest}
        />
      </FormField>
      {copper > 0 && (
        <p id={echo} className="small hint">
          = {formatCopper(copper)}
        </p>
      )}
    </div>
  )
}
