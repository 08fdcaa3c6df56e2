import { refuse } from '../refusal.ts'

/** Thousands in groups of three that are all parted alike, perhaps with a fraction: "1,250", "1.250,50", "1'000'000". */
const grouped = /^([1-9]\d{0,2}([.,' ])\d{3}(?:\2\d{3})*)(?:(?!\2)[.,](\d+))?$/

/** "2.5", and "2,5" for half of Europe. Behind "15.", a sentence ended, or a fraction is still to come. */
const plain = /^(?=.*\d)(\d*)(?:[.,](\d*))?$/

/** "2k", "1.5k"; but "1,000k" could be a million. */
const inThousands = /^(\d{1,9})(?:[.,](\d{1,2}))?k$/i

/** How far a digit of any script, such as those of Arabic and Bengali keyboards, is from its nought. */
function plainDigit(digit: string): string {
  const code = digit.codePointAt(0) ?? 0
  let count = 0
  while (/\p{Nd}/u.test(String.fromCodePoint(code - count - 1))) count += 1
  return String(count % 10)
}

/**
 * Wide letters, digits of other scripts, blanks that don't break and long minuses, as Japanese keyboards have one, become
 * plain ones, and what can't be seen goes, such as the marks around a number copied from Arabic. A raised digit stays: "5²"
 * is no 52.
 */
export const plainFigures = (text: string) =>
  text
    .replaceAll(/\p{Cf}/gu, '')
    .replaceAll(/[\s\uFF01-\uFF5E]/g, (wide) => wide.normalize('NFKC'))
    .replaceAll(/(?!\d)\p{Nd}/gu, plainDigit)
    .replaceAll('\u066C', ',')
    // Before three digits, a point could be read as one for thousands.
    .replaceAll(/\u066B(?!\d{3}(?!\d))/g, '.')
    .replaceAll('’', "'")
    // Indians write a hundred thousand as "1,00,000".
    .replaceAll(/(?<![\d.,])[1-9]\d?(?:,\d\d)+,\d{3}(?![\d,])/g, (figure) => figure.replaceAll(',', ''))
    .replaceAll(/[\u2013\u2014\u2212\u30FC]/g, '-')
    .trim()

/** All that a figure can mean: "1.250" is a thousand and more, or one and a quarter. */
export function readingsOf(figure: string): { whole: string; fraction: string }[] {
  const [, counted, part = ''] = inThousands.exec(figure) ?? []
  if (counted) return [{ whole: counted + part.padEnd(3, '0'), fraction: '' }]
  const [, thousands, mark, rest = ''] = grouped.exec(figure) ?? []
  const [, whole, fraction = ''] = plain.exec(figure) ?? []
  return [
    ...(thousands === undefined ? [] : [{ whole: thousands.replaceAll(/\D/g, ''), fraction: rest }]),
    // A comma before three digits parts thousands, as it does in every number that we show.
    ...(whole === undefined || mark === ',' ? [] : [{ whole, fraction }]),
  ]
}

export interface NumberRange {
  min?: number | undefined
  max?: number | undefined
  /** Whole numbers, unless it is a fraction or "any". */
  step?: number | 'any' | undefined
}

/** A number, or the sentence that says why the text is none. */
export type ReadNumber = { number: number; fault?: undefined } | { number?: undefined; fault: string }

/**
 * Reads a number as people write it, typed or pasted. What can be meant in two ways is never guessed. A whole number has no
 * fraction, so that "2.000" can only be thousands.
 */
export function readNumber(text: string, range: NumberRange = {}): ReadNumber {
  const { min = 0, max = Number.MAX_SAFE_INTEGER, step = 1 } = range
  const isWhole = Number.isInteger(step)
  const [, sign = '', figure = ''] = /^([-+]?)(.*)$/s.exec(plainFigures(text)) ?? []
  // Every book writes a goblin's challenge rating as "1/4", or in one sign, which comes apart with a slash of its own.
  const [, part] = (!isWhole && /^1[/\u2044]([248])$/.exec(figure.normalize('NFKC'))) || []
  const readings = readingsOf(part ? `${1 / Number(part)}` : figure)
  const meant = isWhole ? readings.filter(({ fraction }) => /^0*$/.test(fraction)).slice(0, 1) : readings
  const numbers = meant.map(
    ({ whole, fraction }) => Number(`${whole}.${fraction}`) * (sign === '' || sign === '+' ? 1 : -1) || 0,
  )
  // A price factor up to 10 can't be a thousand and more.
  const possible = numbers.filter((each) => each >= min && each <= max)
  const [number, other] = possible.length > 0 ? possible : numbers
  if (number === undefined) return { fault: readings.length > 0 ? 'Enter a whole number.' : 'Enter a number.' }
  if (other !== undefined && other !== number)
    return { fault: `${text.trim()} can mean ${numberText(number, true)} or ${numberText(other, true)}: write which.` }
  if (number < min) return { fault: `Enter at least ${numberText(min, true)}.` }
  if (number > max) return { fault: `Enter at most ${numberText(max, true)}.` }
  const isInSteps = step === 'any' || isWhole || number === tidySum(Math.round(number / step) * step)
  return isInSteps ? { number } : { fault: `Enter a number in steps of ${step}.` }
}

/** What was read for something that people add to, such as hit points or stock: "+5" could be five more. */
export function asTotal(read: ReadNumber, text: string, before: number | null | undefined): ReadNumber {
  if (read.fault !== undefined || !before || !plainFigures(text).startsWith('+')) return read
  const [total, sum] = [read.number, before + read.number].map((number) => numberText(number, true))
  return { fault: `${text.trim()} can mean ${total} or ${sum}: write which.` }
}

/** The same for what is about to be sent, where the form has no sentence of its own. */
export function numberOrRefuse(text: string, range?: NumberRange): number {
  const { number, fault } = readNumber(text, range)
  return number ?? refuse(fault)
}

/** A number as fields show it: `readNumber` reads the same one again. */
export function numberText(number: number | null | undefined, useGrouping = false): string {
  const text = number?.toLocaleString('en', { useGrouping, maximumFractionDigits: 20 }) ?? ''
  // Three digits behind the point could be thousands.
  return /^-?[1-9]\d{0,2}\.\d{3}$/.test(text) ? `${text}0` : text
}

/** The same sum without what floating point leaves behind: 0.1 + 0.2 is 0.3. */
const tidySum = (sum: number) => Number(sum.toPrecision(15))
