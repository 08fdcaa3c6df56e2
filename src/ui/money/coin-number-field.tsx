import { useNumberDraft } from '../controls/use-number-draft.ts'
import { CoinAmountField, type CoinAmountFieldProps } from './coin-amount-field.tsx'

interface CoinNumberFieldProps extends Pick<CoinAmountFieldProps, 'label' | 'min' | 'max' | 'required' | 'disabled'> {
  value: number
  set: (copper: number) => void
}

/** An amount of money, for forms that hold it as a number. */
export function CoinNumberField({ value, set, ...rest }: CoinNumberFieldProps) {
  return <CoinAmountField {...rest} {...useNumberDraft(value, set)} />
}
