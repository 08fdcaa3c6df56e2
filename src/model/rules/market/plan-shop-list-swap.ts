import { findById } from '../../base/index-of-id.ts'
import { cutText } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readShopLists, type ShopList, type ShopListItem } from '../../records/shops/shop-lists.ts'
import { shopListContentKey, shopListItemFromStock, shopStockLines } from './shop-lists.ts'

/** Names of lists are as long as this at most. */
const longestName = 80

export interface ShopListSwap {
  /** What the shop gets; undefined: the list is gone. */
  list: ShopList | undefined
  /** What it has now. */
  outgoing: ShopListItem[]
  /** The name under which that is kept; null where nothing has to be. */
  save: string | null
  /** A list that already holds the same goods. */
  keptIn: ShopList | null
}

/** What happens when a shop's stock is swapped for a list: no goods are lost. */
export function planShopListSwap(
  { journal, stock }: Pick<CampaignTable, 'journal' | 'stock'>,
  shopId: string,
  listId: string,
  savedName: string,
): ShopListSwap {
  const { lists } = readShopLists(journal.shopLists)
  const list = findById(lists, listId)
  const outgoing = shopStockLines(stock, shopId).map(shopListItemFromStock)
  if (outgoing.length === 0) return { list, outgoing, save: null, keptIn: null }
  const goods = shopListContentKey(outgoing)
  const keptIn = lists.find(({ items }) => items.length === outgoing.length && shopListContentKey(items) === goods)
  return { list, outgoing, save: keptIn ? null : uniqueShopListName(lists, savedName.trim()), keptIn: keptIn ?? null }
}

/** "Rope & Tallow stock before Winter goods, 3 Jan 2026"; of a long name, the end is lost. */
export function swapSavedName(shopName: string, listName: string, date: string): string {
  const tail = ` stock before ${listName}, ${date}`
  const shop = cutText(shopName.trim(), Math.max(1, longestName - tail.length)) || 'Shop'
  return shop.length + tail.length > longestName ? cutText(shop + tail, longestName).trimEnd() : shop + tail
}

/** The name itself while it is free, else the first of "… (2)", "… (3)" that is. */
function uniqueShopListName(lists: readonly Pick<ShopList, 'name'>[], name: string): string {
  let free = name
  for (let count = 2; isListNameTaken(lists, free); count += 1) {
    const suffix = ` (${count})`
    free = cutText(name, longestName - suffix.length).trimEnd() + suffix
  }
  return free
}

export function isListNameTaken(lists: readonly Pick<ShopList, 'name'>[], name: string): boolean {
  return lists.some((list) => list.name.toLowerCase() === name.toLowerCase())
}
