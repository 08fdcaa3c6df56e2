import type { MarkupMode } from '../../records/shops/markup-mode.ts'
import type { Shop } from '../../records/shops/shop.ts'
import { factorPercent } from './price-breakdown.ts'

export function blackMarketMarkupMode(journal: { blackMarketMarkup?: unknown }): MarkupMode {
  return journal.blackMarketMarkup === 'percentages' ? 'percentages' : 'descriptions'
}

/** What a black-market vendor's asking prices are multiplied by. */
export function shopBlackMarketPremium(shop: Pick<Shop, 'blackMarketPremium'>): number {
  return shop.blackMarketPremium ?? 1.5
}

/** The words for a markup, each up to its percent over the ordinary price. */
export const markupLabels: readonly (readonly [atMost: number, label: string])[] = [
  [10, 'Fair Deal'],
  [25, 'Slightly Above Average'],
  [50, 'Pricey'],
  [100, 'Steep'],
  [Number.POSITIVE_INFINITY, 'Highway Robbery'],
]

/** Percent over the ordinary price. */
const markupPercent = factorPercent

export function markupLabel(premium: number): string {
  const percent = markupPercent(premium)
  return markupLabels.find(([atMost]) => percent <= atMost)?.[1] ?? ''
}

export function markupPercentText(premium: number): string {
  return `+${markupPercent(premium)}%`
}

/** What a player is told of a vendor's markup. */
export function markupText(premium: number, mode: MarkupMode): string {
  return mode === 'percentages' ? markupPercentText(premium) : markupLabel(premium)
}

export function markupTextForDm(premium: number, mode: MarkupMode, isDm: boolean): string {
  if (!isDm) return markupText(premium, mode)
  return `${markupPercentText(premium)}, players see ${mode === 'percentages' ? 'the percent' : markupLabel(premium)}`
}
