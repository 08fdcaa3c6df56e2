import { compareNames } from '#model/base/compare-names.ts'
import type { ShopCategory } from '#model/records/shops/shop.ts'
import type { Rarity } from '#model/records/shops/stock-line.ts'
import { isMarketCategory, type MarketCategory } from '#model/records/trade/market-category.ts'

/** A good that the DM can put into shops. */
export interface CatalogItem {
  id: string
  name: string
  category: ShopCategory
  rarity: Rarity
  baseCopper: number
  notes: string
  /** Where it came from: `stock` is what every campaign begins with. */
  origin: 'hand' | 'pdf' | 'open5e' | 'stock'
  service: boolean
}

/** Finds the good that a line of stock is, by its name. Of several, the first by name counts. */
export function goodsByName(catalog: readonly CatalogItem[]): (name: string) => CatalogItem | undefined {
  const goods = new Map<string, CatalogItem>()
  for (const item of catalog.toSorted((a, b) => compareNames(b.name, a.name))) goods.set(item.name.toLowerCase(), item)
  return (name) => goods.get(name.toLowerCase())
}

/** As what the season and the realm's troubles price a good; what the catalog doesn't know is general goods. */
export function pricedAs(item: Pick<CatalogItem, 'category'> | undefined): MarketCategory {
  return item && isMarketCategory(item.category) ? item.category : 'general'
}
