import { asTotal, readNumber } from '#model/base/money/read-number.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { readMoney } from '#model/base/money/read-money.ts'

/**
 * The copper of a price that was typed, plain numbers being gold pieces, or what to type instead. Written over "2 cp", a "3"
 * could be copper, too.
 */
export function typedPrice(text: string, before = 0): number | string {
  const { copper, fault } = readMoney(text, 'gp')
  if (copper === undefined) return fault
  const isSmall = before > 0 && before < 100 && copper >= 100
  const { copper: small = copper } = isSmall ? readMoney(text, before % 10 === 0 ? 'sp' : 'cp') : {}
  if (small === copper) return copper
  return `${text.trim()} can mean ${formatCopper(small)} or ${formatCopper(copper)}: write which.`
}

/** The quantity that was typed, null for one that never runs out, or what to type instead. */
export function typedQuantity(text: string, before: number | null = null): number | null | string {
  if (!text.trim()) return null
  const read = readNumber(text)
  if (read.fault !== undefined) return 'Choose a whole quantity of zero or more, or leave blank for unlimited.'
  const { number, fault } = asTotal(read, text, before)
  return number ?? fault
}
