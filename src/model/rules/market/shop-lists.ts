import { canonicalHash } from '../../base/canonical-hash.ts'
import { canonicalJson } from '../../base/canonical-json.ts'
import { findById } from '../../base/index-of-id.ts'
import { ownField } from '../../base/own-field.ts'
import { byId, cutText } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Journal } from '../../records/journal/journal.ts'
import { readShopLists, type ShopList, type ShopListItem } from '../../records/shops/shop-lists.ts'
import { rarities, type StockLine } from '../../records/shops/stock-line.ts'
import { stockOfShop } from './stock-of-shop.ts'

/** A line of stock as a list keeps it. Older lines may lack what a list needs. */
export function shopListItemFromStock(line: StockLine): ShopListItem {
  const { id, name, copper, baseCopper, quantity, notes, rarity, category, service, commodityId, tradeExchangeId } =
    line
  return {
    name: cutText(String(name ?? '').trim(), 200).trimEnd() || 'Unnamed item',
    copper,
    baseCopper: baseCopper > 0 ? baseCopper : copper,
    quantity,
    notes: notes ?? '',
    rarity: rarities.find((known) => known === rarity) ?? 'common',
    ...(category !== undefined && { category }),
    ...(service !== undefined && { service }),
    ...(commodityId !== undefined && { commodityId }),
    ...(tradeExchangeId !== undefined && { tradeExchangeId }),
    lineId: id,
  }
}

/** A shop's lines in an order that is the same on every device. */
export function shopStockLines(stock: readonly StockLine[], shopId: string): StockLine[] {
  return stockOfShop(stock, shopId).toSorted(byId)
}

/** What the DM saw of a list. */
export function shopListFingerprint(list: ShopList): string {
  return canonicalHash(list)
}

/** What the DM saw of a shop's stock. */
export function shopStockFingerprint({ stock }: Pick<CampaignTable, 'stock'>, shopId: string): string {
  return canonicalHash(shopStockLines(stock, shopId).map(shopListItemFromStock))
}

/** The same text for lists of the same goods, whichever lines they came from. */
export function shopListContentKey(items: readonly ShopListItem[]): string {
  return canonicalJson(items.map(({ lineId: _, ...item }) => item))
}

/** The list that a shop's stock was last swapped for. */
export function activeShopList({ shopLists }: Pick<Journal, 'shopLists'>, shopId: string): ShopList | undefined {
  const { lists, active } = readShopLists(shopLists)
  return findById(lists, ownField(active, shopId) ?? '')
}

/** How much a line has once a purchase is taken back: no more than the shop's list gives it. */
export function restoredStockQuantity(
  { journal, stock }: Pick<CampaignTable, 'journal' | 'stock'>,
  line: StockLine & { quantity: number },
  returned: number,
): number {
  const items = activeShopList(journal, line.shopId)?.items ?? []
  const own = items.filter(({ lineId }) => lineId === line.id)
  const lines = new Set(stockOfShop(stock, line.shopId).map(({ id }) => id))
  // The line of an item has another id where a second shop already had that one.
  const isNamesake = ({ name, lineId }: ShopListItem) =>
    (lineId === undefined || !lines.has(lineId)) && name.toLowerCase() === line.name.trim().toLowerCase()
  const listed = (own.length > 0 ? own : items.filter(isNamesake)).map(({ quantity }) => quantity ?? Infinity)
  const most = listed.length > 0 ? Math.max(...listed) : Infinity
  return Math.max(line.quantity, Math.min(line.quantity + returned, most))
}
