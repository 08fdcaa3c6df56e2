/*
 * Finds the Charisma that a purse bargains with and turns it into a discount line for a price. A
 * score of null means that nobody bargains: it counts as 0 percent and makes no line.
 */
import { charismaDiscountPercent, charismaPrice } from '../../base/money/charisma-price.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { importedCharisma, type ImportedSheet } from '../../records/characters/imported-sheet.ts'
import type { Negotiator, PriceFactor } from './price-breakdown.ts'

/** The Charisma that a purse negotiates with; a party fund has none. */
export function charismaScore(
  purse: Pick<Purse, 'id' | 'kind' | 'sheet'>,
  sheets: readonly ImportedSheet[],
): number | null {
  // Comes first, so a party fund has no score even if a sheet is tied to it.
  if (purse.kind === 'party') return null
  // The purse's own sheet wins over an imported one, even with a score of 0.
  return purse.sheet?.scores.cha ?? importedCharisma(sheets.find((sheet) => sheet.purseId === purse.id))
}

export function negotiatorFor(purse: Purse | undefined, sheets: readonly ImportedSheet[]): Negotiator | undefined {
  if (!purse) return undefined
  const cha = charismaScore(purse, sheets)
  return {
    name: purse.name,
    cha,
    percent: cha === null ? 0 : charismaDiscountPercent(cha),
    party: purse.kind === 'party',
  }
}

/** The line that Charisma makes in a price, if it takes anything off. */
export function charismaLine(
  askingCopper: number,
  charisma: number | null,
  negotiator?: string,
): PriceFactor | undefined {
  const percent = charisma === null ? 0 : charismaDiscountPercent(charisma)
  if (charisma === null || percent <= 0) return undefined
  const terms = `Charisma ${Math.floor(charisma)}, ${percent}% off`
  // The copper is the difference that `charismaPrice` makes, not a share worked out from the
  // percent, so asking price and line add up to what the buyer pays.
  return {
    key: 'charisma',
    label: negotiator ? `${negotiator} negotiates: ${terms}` : terms,
    percent: -percent,
    copper: charismaPrice(askingCopper, charisma) - askingCopper,
  }
}
