import { useState } from 'react'
import { maxCopper } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { readMoney } from '#model/base/money/read-money.ts'
import { MoneyInput, type MoneyInputProps } from './money-input.tsx'
import { useKeptNumber } from './use-kept-number.ts'

interface CoinInputProps extends Omit<MoneyInputProps, 'fault' | 'isFresh' | 'onBlur'> {
  /** Whole copper; empty while nothing readable stands in the field. */
  value: string
  onChange: (copper: string) => void
  onBlur?: (() => void) | undefined
  min?: number
  max?: number
}

/** An amount that its form holds in copper, as its name says: a bare number is copper, too. */
export function CoinInput({ value, onChange, onBlur, bare = 'cp', min = 0, max = maxCopper, ...rest }: CoinInputProps) {
  /** The text, and the amount that it gave: another amount in the field makes it untrue. */
  const [typed, setTyped] = useState({ text: '', value: '' })
  const copper = value === '' ? undefined : Number(value)
  const text = typed.value === value ? typed.text : copper === undefined ? '' : formatCopper(copper)
  return (
    <MoneyInput
      {...rest}
      bare={bare}
      fault={rangeFault(copper, min, max)}
      isFresh={typed.value !== value}
      value={text}
      onChange={(next) => {
        const amount = String(readMoney(next, bare).copper ?? '')
        setTyped({ text: next, value: amount })
        onChange(amount)
      }}
      // What can't be read waits to be mended, and never turns into nought.
      onBlur={() => (copper !== undefined || text.trim() === '') && onBlur?.()}
    />
  )
}

interface CoinNumberInputProps extends Omit<CoinInputProps, 'value' | 'onChange' | 'onBlur'> {
  value: number
  onChange: (copper: number) => void
}

/** The same for forms that hold a number. */
export function CoinNumberInput({ value, onChange, ...rest }: CoinNumberInputProps) {
  return <CoinInput {...rest} {...useKeptNumber(value, onChange)} />
}

function rangeFault(copper: number | undefined, min: number, max: number): string {
  if (copper === undefined) return ''
  if (copper < min) return `Enter at least ${formatCopper(min)}.`
  return copper > max ? `Enter at most ${formatCopper(max)}.` : ''
}
