import { type ReactNode, useId, useState } from 'react'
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

/** An amount of money with its name, and below it the coins that make what is typed. */
export function CoinAmountField({ label, required = true, onChange, ...rest }: CoinAmountFieldProps) {
  const echo = useId()
  const [typed, setTyped] = useState('')
  // Any other amount stands in the field as coins already.
  const copper = rest.value === typed ? Number(typed) : 0
  return (
    <div className="grid gap-1">
      <FormField label={label}>
        <CoinInput
          placeholder="1 gp 5 sp"
          required={required}
          aria-describedby={copper > 0 ? echo : undefined}
          onChange={(next) => {
            setTyped(next)
            onChange(next)
          }}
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
