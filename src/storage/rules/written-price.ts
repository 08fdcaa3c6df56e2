import type { RealmConditions } from '#model/records/realm.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import type { StockLine } from '#model/records/shops/stock-line.ts'
import { listPrice } from '#model/rules/prices/list-price.ts'
import { type goodsByName, pricedAs } from './catalog-item.ts'
import { earlierPrices } from './starter-catalog.ts'

/**
 * A line whose price the DM wrote or took out of a book, with the base price on which that stands: when its shop is priced
 * anew, it rises and falls with the others, and isn't lost. A line that has a base price keeps it.
 */
export function withBasePrice<Line extends Omit<StockLine, 'id' | 'shopId'>>(
  line: Line,
  { wealth, priceScale }: Pick<Shop, 'wealth' | 'priceScale'>,
  realm: RealmConditions,
  goodNamed: ReturnType<typeof goodsByName>,
): Line {
  const { name, copper, rarity, baseCopper } = line
  if (baseCopper > 0) return line
  const many = 1_000_000
  const item = goodNamed(name)
  const listed = listPrice(many, { wealth, priceScale, rarity, category: pricedAs(item), realm })
  const base = Math.round((copper * many) / listed) || copper
  // What a good cost once is taken for a price that nobody changed, and follows the catalog: rope for 1 gp would be lost.
  return { ...line, baseCopper: item && base === earlierPrices[item.id] ? base + 1 : base }
}
