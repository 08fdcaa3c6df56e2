import { useId, useState } from 'react'
import { maxCopper } from '#model/base/money/coins.ts'
import { formatCopper, parseCoinText } from '#model/base/money/money-text.ts'
import { FormField } from '../controls/form-field.tsx'
import { TextInput } from '../controls/text-input.tsx'
import { ErrorLine } from '../messages/error-line.tsx'

export interface CoinAmountFieldProps {
  label: string
  /** Whole copper, as it is typed. */
  value: string
  onChange: (copper: string) => void
  min?: number
  max?: number
  required?: boolean
  disabled?: boolean
  onBlur?: () => void
}

/** An amount in whole copper, which can be typed as coins too. */
export function CoinAmountField(props: CoinAmountFieldProps) {
  const { label, value, onChange, min = 0, max = maxCopper, required = true, disabled = false, onBlur } = props
  const [isOpen, setOpen] = useState(false)
  /** The coins as typed, and the amount that they gave: another amount in the field makes them untrue. */
  const [typed, setTyped] = useState({ text: '', value: '' })
  const coins = typed.value === value ? typed.text : ''
  const echo = useId()
  const copper = /^\d+$/.test(value.trim()) ? Number(value) : 0
  const hasEcho = Number.isSafeInteger(copper) && copper > 0

  const typeCoins = (text: string) => {
    const amount = String(readCoins(text) ?? '')
    setTyped({ text, value: amount })
    onChange(amount)
  }
  return (
    <div className="grid gap-1">
      <FormField label={label}>
        <TextInput
          type="number"
          step={1}
          {...{ min, max, required, disabled, value, onBlur }}
          aria-describedby={hasEcho ? echo : undefined}
          onChange={({ currentTarget }) => {
            setTyped({ text: '', value: currentTarget.value })
            onChange(currentTarget.value)
          }}
        />
      </FormField>
      {hasEcho && (
        <p id={echo} className="small hint">
          = {formatCopper(copper)}
        </p>
      )}
      <button
        type="button"
        className="text-button justify-self-start"
        disabled={disabled}
        aria-expanded={isOpen}
        onClick={() => {
          setOpen(!isOpen)
          setTyped({ text: '', value })
        }}
      >
        {isOpen ? 'Hide denomination entry' : 'Enter gold, silver or other coins'}
      </button>
      {isOpen && (
        <FormField label={`${label} with coin denominations`}>
          <TextInput
            placeholder="1 gp 5 sp"
            value={coins}
            disabled={disabled}
            onChange={({ currentTarget }) => typeCoins(currentTarget.value)}
          />
        </FormField>
      )}
      {isOpen && coins !== '' && <CoinsRead coins={coins} />}
    </div>
  )
}

function CoinsRead({ coins }: { coins: string }) {
  const copper = readCoins(coins)
  if (copper === null) return <ErrorLine>Enter a valid amount, such as 1 gp 5 sp.</ErrorLine>
  return (
    <p role="status" className="small hint">
      {copper} cp · {formatCopper(copper)}. The copper amount above is used.
    </p>
  )
}

function readCoins(text: string): number | null {
  const copper = parseCoinText(text)
  return copper !== null && Number.isSafeInteger(copper) && copper >= 0 ? copper : null
}
