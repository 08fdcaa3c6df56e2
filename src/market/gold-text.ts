import { maxCopper } from '#model/base/money/coins.ts'
import { parseCoinText } from '#model/base/money/money-text.ts'

/** An amount as its field shows it, in gold pieces; empty for none. */
export function copperToGpText(copper: number | undefined): string {
  return copper === undefined ? '' : String(copper / 100)
}

/** The copper of an amount that was typed: in gold pieces, so that "2.5" is 250, or with its coins, as in "2 gp, 5 sp". */
export function parseGpToCopper(text: string): number | 'blank' | 'invalid' {
  const typed = text.trim()
  if (!typed) return 'blank'
  const isPlain = /^(?:\d+(?:\.\d{0,2})?|\.\d{1,2})$/.test(typed)
  const copper = isPlain ? Math.round(Number(typed) * 100) : parseCoinText(typed)
  return copper !== null && copper <= maxCopper ? copper : 'invalid'
}
