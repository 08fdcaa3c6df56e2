/*
 * Splits a stock line's list price into one line for each rate that moved it. Today's rates come
 * from `listPriceFactors`, and the split goes ahead only if they still give the stored price. The
 * base copper and the copper of all lines then add up to that price.
 */
import { Exact } from '../../base/money/exact.ts'
import type { Shop } from '../../records/shops/shop.ts'
import type { StockLine } from '../../records/shops/stock-line.ts'
import { stockCategory } from '../market/merchant-buys.ts'
import { listPriceFactors } from './list-price.ts'
import { factorPercent, type PriceFactor } from './price-breakdown.ts'

/**
 * How today's rates make a stock line's list price out of its base price; nothing when they no longer do, because the
 * price was set by hand or the rates have moved since.
 */
export function listPriceDerivation(
  shop: Pick<Shop, 'wealth' | 'priceScale' | 'category'>,
  line: Pick<StockLine, 'baseCopper' | 'rarity' | 'category' | 'copper'>,
  realm: unknown,
): PriceFactor[] | undefined {
  // The negated comparison also turns away a base price that is undefined or NaN.
  if (!realm || !(line.baseCopper > 0) || !line.rarity) return undefined
  const { wealth, priceScale } = shop
  const category = stockCategory(line, shop)
  const rates = listPriceFactors(line.baseCopper, { wealth, priceScale, rarity: line.rarity, category, realm })
  // There are no rates for a category outside the known ones.
  if (!rates || rates.copper !== line.copper) return undefined

  const steps: [key: string, label: string, factor: number][] = [
    ['wealth', `Shop wealth (${wealth})`, rates.wealth],
    ['rarity', `Rarity (${line.rarity})`, rates.rarity],
    ['price-scale', 'Shop price scale', rates.priceScale],
    ['inflation', 'Inflation', rates.inflation],
    ['season', rates.seasonName, rates.season],
    ['shortage', 'Shortage', rates.shortage],
    ['war', 'War', rates.war],
    ['plague', 'Plague', rates.plague],
    ['roads', 'Roads', rates.roads],
    ['limit', 'Market pressure limit', rates.pressureLimit],
  ]
  const lines: PriceFactor[] = []
  // `exact` carries the unrounded product and `shown` its last rounded value, so rounding errors
  // don't pile up. A base of 3 at 1.65 is 4.95, shown as 5 (+2); a scale of 1.5 then makes 7.425,
  // shown as 7 (+2).
  let [exact, shown] = [Exact.of(line.baseCopper), line.baseCopper]
  for (const [key, label, factor] of steps) {
    if (factor === 1) continue
    exact = exact.times(factor)
    const copper = exact.round()
    lines.push({ key, label, percent: factorPercent(factor), copper: copper - shown, dmOnly: true })
    shown = copper
  }
  // Takes up what the steps leave over, such as the lift to 1 cp when the product rounds to 0.
  if (shown !== line.copper)
    lines.push({ key: 'rounding', label: 'Rounded to whole copper', copper: line.copper - shown, dmOnly: true })
  return lines
}
