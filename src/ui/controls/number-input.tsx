import { type NumberRange, numberText, readNumber } from '#model/base/money/read-number.ts'
import {
  type FigureAttributes,
  FigureInput,
  type FigureKind,
  type FigureMeaning,
  FigureText,
  type FigureTextProps,
  type FigureValue,
} from './figure-input.tsx'
import { inField } from './form-field.tsx'

type NumberTextProps = Omit<FigureTextProps, 'kind' | keyof NumberRange> & NumberRange
type NumberInputProps = Omit<FigureAttributes, keyof NumberRange> & NumberRange & FigureValue & FigureMeaning

/** For forms that keep the text: they read it with `readNumber` and the same range. */
export function NumberText({ min, max, step, ...rest }: NumberTextProps) {
  return <FigureText {...numberField({ min, max, step })} {...rest} />
}

/** Reports every number while it is typed. What can be less than nothing, such as a bonus, is written with its sign. */
export function NumberInput({ min = 0, max = 9999, step, ...rest }: NumberInputProps) {
  return <FigureInput isTotal={min >= 0} {...numberField({ min, max, step })} {...rest} />
}

export const NumberField = inField(NumberInput)
export const NumberTextField = inField(NumberText)

function numberField(range: NumberRange) {
  const { min = 0, step = 1 } = range
  const kind: FigureKind = {
    read: (text) => readNumber(text, range),
    show: (number) => numberText(number),
    step: step === 'any' ? 1 : step,
  }
  const pad = Number.isInteger(step) ? 'numeric' : 'decimal'
  // The phone's number pad has no minus.
  return { kind, inputMode: min < 0 ? 'text' : pad } as const
}
