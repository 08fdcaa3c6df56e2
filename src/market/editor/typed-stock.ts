import { asTotal, readNumber } from '#model/base/money/read-number.ts'
import { readMoney } from '#model/base/money/read-money.ts'

/** The copper of a price that was typed, plain numbers being gold pieces, or what to type instead. */
export function typedPrice(text: string): number | string {
  const { copper, fault } = readMoney(text, 'gp')
  return copper ?? fault
}

/** The quantity that was typed, null for one that never runs out, or what to type instead. */
export function typedQuantity(text: string, before: number | null = null): number | null | string {
  if (!text.trim()) return null
  const read = readNumber(text)
  if (read.fault !== undefined) return 'Choose a whole quantity of zero or more, or leave blank for unlimited.'
  const { number, fault } = asTotal(read, text, before)
  return number ?? fault
}
