import { type ReactNode, useId, useState } from 'react'
import { formatCopper } from '#model/base/money/money-text.ts'
import { FormField } from '../controls/form-field.tsx'
import { CoinInput, type CoinInputProps } from './money-input.tsx'

/** An amount of money with its name, and below it the coins that make what is typed. */
export function CoinAmountField({ label, onChange, ...rest }: CoinInputProps & { label: ReactNode }) {
  const echo = useId()
  const [typed, setTyped] = useState<number>()
  // Any other amount stands in the field as coins already.
  const copper = rest.value === typed ? typed : 0
  const told = Boolean(copper)
  return (
    <div className="grid gap-1">
      <FormField label={label}>
        <CoinInput
          placeholder="1 gp 5 sp"
          required
          aria-describedby={told ? echo : undefined}
          {...({
            ...rest,
            onChange: (next: number) => {
              setTyped(next)
              onChange(next)
            },
          } as CoinInputProps)}
        />
      </FormField>
      {copper ? (
        <p id={echo} className="small hint">
          = {formatCopper(copper)}
        </p>
      ) : undefined}
    </div>
  )
}
