import { type ComponentPropsWithRef, useState } from 'react'
import { maxCopper } from '#model/base/money/coins.ts'
import { formatCopper, parseCoinText } from '#model/base/money/money-text.ts'
import { TextInput } from '../controls/text-input.tsx'
import { useNumberDraft } from '../controls/use-number-draft.ts'

interface CoinInputProps extends Omit<ComponentPropsWithRef<'input'>, 'ref' | 'value' | 'onChange' | 'onBlur'> {
  /** Whole copper; empty while nothing readable stands in the field. */
  value: string
  onChange: (copper: string) => void
  onBlur?: (() => void) | undefined
  min?: number
  max?: number
}

const unreadableCoins = 'Enter a valid amount, such as 1 gp 5 sp.'

/** An amount as it is said, "5 gp"; a bare number is copper. */
export function CoinInput({ value, onChange, onBlur, min = 0, max = maxCopper, ...rest }: CoinInputProps) {
  /** The text, and the amount that it gave: another amount in the field makes it untrue. */
  const [typed, setTyped] = useState({ text: '', value: '' })
  const copper = readCopper(value)
  const text = typed.value === value ? typed.text : copper === null ? value : formatCopper(copper)
  const isUnreadable = text.trim() !== '' && copper === null
  return (
    <TextInput
      autoComplete="off"
      aria-invalid={isUnreadable}
      {...rest}
      // The browser says it when the form is sent.
      ref={(input) => input?.setCustomValidity(isUnreadable ? unreadableCoins : rangeFault(copper, min, max))}
      value={text}
      onChange={({ currentTarget }) => {
        const amount = String(readCopper(currentTarget.value) ?? '')
        setTyped({ text: currentTarget.value, value: amount })
        onChange(amount)
      }}
      // What can't be read waits to be mended, and never turns into nought.
      onBlur={() => !isUnreadable && onBlur?.()}
    />
  )
}

interface CoinNumberInputProps extends Omit<CoinInputProps, 'value' | 'onChange' | 'onBlur'> {
  value: number
  onChange: (copper: number) => void
}

/** The same for forms that hold a number. */
export function CoinNumberInput({ value, onChange, ...rest }: CoinNumberInputProps) {
  return <CoinInput {...rest} {...useNumberDraft(value, onChange)} />
}

function rangeFault(copper: number | null, min: number, max: number): string {
  if (copper === null) return ''
  if (copper < min) return `Enter at least ${formatCopper(min)}.`
  return copper > max ? `Enter at most ${formatCopper(max)}.` : ''
}

function readCopper(text: string): number | null {
  const bare = text.trim().replaceAll(/,(?=\d{3}\b)/g, '')
  const copper = /^\d+$/.test(bare) ? Number(bare) : parseCoinText(text)
  return copper !== null && Number.isSafeInteger(copper) ? copper : null
}
