/*
 * A field for whole coins of one kind that keeps the typed text apart from the number its form
 * holds. Typing goes through `readCoinCount` to `useKeptNumber`; what can't be counted is passed
 * on as an empty text, and the form's earlier number holds.
 */
import { useState } from 'react'
import type { Coin } from '#model/base/money/coins.ts'
import { readCoinCount } from '#model/base/money/read-money.ts'
import { CheckedInput, type CheckedInputProps } from '../controls/checked-input.tsx'
import { useKeptNumber } from './use-kept-number.ts'

interface CoinCountInputProps extends Omit<CheckedInputProps, 'value' | 'onChange' | 'onBlur' | 'fault' | 'isFresh'> {
  coin: Coin
  value: number
  onChange: (count: number) => void
  max?: number
}

/** How many coins of one kind there are. */
export function CoinCountInput({ coin, value, onChange, max = Number.MAX_SAFE_INTEGER, ...rest }: CoinCountInputProps) {
  const kept = useKeptNumber(value, onChange)
  const [typed, setTyped] = useState({ text: '', count: '' })
  // The typed text shows as long as its count is what the form holds; a value set from elsewhere
  // takes its place.
  const text = typed.count === kept.value ? typed.text : kept.value
  const isBlank = text.trim() === ''
  return (
    <CheckedInput
      required
      inputMode="numeric"
      {...rest}
      fault={!isBlank && kept.value === '' && 'Whole coins only.'}
      value={text}
      onChange={(next) => {
        const count = readCoinCount(next, coin)
        // Too many counts as unreadable: with a `max` of 5, typing 6 gives an empty text and the
        // fault.
        const counted = count === undefined || count > max ? '' : String(count)
        setTyped({ text: next, count: counted })
        kept.onChange(counted)
      }}
      // What can't be read waits to be mended.
      onBlur={() => (isBlank || kept.value !== '') && kept.onBlur()}
    />
  )
}
