import { maxCopper } from '#model/base/money/coins.ts'
import { parseCoinText } from '#model/base/money/money-text.ts'
import { wholeNumberIn } from '#model/base/text.ts'

/** The copper of a price that was typed, or what to type instead. */
export function typedPrice(text: string): number | string {
  const copper = parseCoinText(text)
  return copper !== null && copper <= maxCopper ? copper : 'Enter a price such as 2 gp.'
}

/** The quantity that was typed, null for one that never runs out, or what to type instead. */
export function typedQuantity(text: string): number | null | string {
  if (!text.trim()) return null
  return wholeNumberIn(text, 0) ?? 'Choose a whole quantity of zero or more, or leave blank for unlimited.'
}
