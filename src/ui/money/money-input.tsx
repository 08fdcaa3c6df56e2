import { type Coin, coinWorth, maxCopper } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { readCoinCount, readMoney } from '#model/base/money/read-money.ts'
import { numberText } from '#model/base/money/read-number.ts'
import {
  type FigureAttributes,
  FigureInput,
  type FigureKind,
  FigureText,
  type FigureTextProps,
  type FigureValue,
} from '../controls/figure-input.tsx'
import { inField } from '../controls/form-field.tsx'

interface MoneyRange {
  /** The coins that a number without a coin counts: those that the field's name tells, or else gold. */
  bare?: Coin
  min?: number
  max?: number
}

/** An amount as people write it, for forms that keep the text: they read it with `readMoney`. */
export function MoneyInput({ bare = 'gp', ...rest }: Omit<FigureTextProps, 'kind'> & Pick<MoneyRange, 'bare'>) {
  return <FigureText {...rest} kind={moneyKind({ bare })} />
}

export const MoneyField = inField(MoneyInput)

export type CoinInputProps = Omit<FigureAttributes, 'min' | 'max'> & MoneyRange & FigureValue

/** The same for forms that hold whole copper, as the field's name says: a bare number is copper, too. */
export function CoinInput({ bare = 'cp', min, max, ...rest }: CoinInputProps) {
  return <FigureInput {...rest} kind={moneyKind({ bare, min, max })} />
}

function moneyKind({
  bare,
  min = 0,
  max = maxCopper,
}: { [key in keyof MoneyRange]: MoneyRange[key] | undefined }): FigureKind {
  return {
    read: (text) => {
      const { copper, fault } = readMoney(text, bare ?? 'gp', max)
      if (copper === undefined) return { fault }
      return copper < min ? { fault: `Enter at least ${formatCopper(min)}.` } : { number: copper }
    },
    show: formatCopper,
    step: coinWorth[bare ?? 'gp'],
  }
}

type CoinCountInputProps = Omit<FigureAttributes, 'max'> & FigureValue & { coin: Coin; max?: number }

/** How many coins of one kind there are. */
export function CoinCountInput({ coin, max = Number.MAX_SAFE_INTEGER, ...rest }: CoinCountInputProps) {
  const read = (text: string) => {
    const number = readCoinCount(text, coin)
    return number === undefined || number > max ? { fault: 'Whole coins only.' } : { number }
  }
  return <FigureInput required isTotal inputMode="numeric" {...rest} kind={{ read, show: numberText, step: 1 }} />
}
