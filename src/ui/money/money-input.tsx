import type { Coin } from '#model/base/money/coins.ts'
import { readMoney } from '#model/base/money/read-money.ts'
import { CheckedInput, type CheckedInputProps } from '../controls/checked-input.tsx'

export interface MoneyInputProps extends CheckedInputProps {
  /** The coins that a number without a coin counts: those that the field's name tells, or else gold. */
  bare?: Coin
}

/** An amount as people write it: `readMoney` tells what it comes to. */
export function MoneyInput({ bare = 'gp', fault, ...rest }: MoneyInputProps) {
  return <CheckedInput {...rest} fault={fault || (rest.value.trim() !== '' && readMoney(rest.value, bare).fault)} />
}
