import { asTotal, readNumber } from '#model/base/money/read-number.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { readMoney } from '#model/base/money/read-money.ts'

/**
 * The copper of a price that was typed, plain numbers being gold pieces, or what to type instead. Written over "2 cp", a "3"
 * could be copper, too; `before` may be a text that was pasted.
 */
export function typedPrice(text: string, before: number | string = 0): number | string {
  const { copper, fault } = readMoney(text, 'gp')
  if (copper === undefined) return fault
  const was = typeof before === 'number' ? before : before.endsWith('cp') ? 1 : before.endsWith('sp') ? 10 : 0
  const isSmall = was > 0 && was < 100 && copper >= 100
  const { copper: small = copper } = isSmall ? readMoney(text, was % 10 === 0 ? 'sp' : 'cp') : {}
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
