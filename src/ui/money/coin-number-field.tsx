import { CoinAmountField, type CoinAmountFieldProps } from './coin-amount-field.tsx'
import { useKeptNumber } from './use-kept-number.ts'

interface CoinNumberFieldProps extends Pick<CoinAmountFieldProps, 'label' | 'min' | 'max' | 'required' | 'disabled'> {
  value: number
  set: (copper: number) => void
}

/** An amount of money, for forms that hold it as a number. */
export function CoinNumberField({ value, set, ...rest }: CoinNumberFieldProps) {
  return <CoinAmountField {...rest} {...useKeptNumber(value, set)} />
}
