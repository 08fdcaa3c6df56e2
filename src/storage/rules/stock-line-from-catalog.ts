import type { Shop } from '#model/records/shops/shop.ts'
import type { StockLine } from '#model/records/shops/stock-line.ts'
import { listPrice } from '#model/rules/prices/list-price.ts'
import { type CatalogItem, pricedAs } from './catalog-item.ts'

/** What a good of the catalog becomes on a shop's shelves, at the price that the shop asks for it today. */
export function stockLineFromCatalog(
  item: CatalogItem,
  { wealth, priceScale }: Pick<Shop, 'wealth' | 'priceScale'>,
  realm: unknown,
  quantity: number | null,
): Omit<StockLine, 'id' | 'shopId'> {
  const { name, service, category, baseCopper, rarity, notes } = item
  return {
    name,
    ...(service && { service }),
    category,
    baseCopper,
    rarity,
    notes,
    copper: listPrice(baseCopper, { wealth, rarity, priceScale, category: pricedAs(item), realm }),
    quantity: service ? null : quantity,
  }
}
