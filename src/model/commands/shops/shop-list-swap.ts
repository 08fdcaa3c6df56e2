/*
 * One command replaces everything on a shop's shelves with the goods of a list, in a single step.
 * `planShopListSwap` finds the list and decides whether the outgoing stock needs a list of its
 * own; `stockLines` turns list items into stock. Properties that buy from the shop are checked
 * against those finished lines, because what counts is the ids they end up with. The draft then
 * gets the new stock, the library and the shop's link to its list.
 */
import { derivedId } from '../../base/derived-id.ts'
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { countOf } from '../../base/text.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import { id, storedId } from '../../records/fields.ts'
import { readShopLists, type ShopListItem, shopListName } from '../../records/shops/shop-lists.ts'
import type { Shop } from '../../records/shops/shop.ts'
import type { StockLine } from '../../records/shops/stock-line.ts'
import { planShopListSwap } from '../../rules/market/plan-shop-list-swap.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'
import {
  assertListableStock,
  listedShop,
  listTerms,
  onlyDm,
  seenFingerprint,
  stockTerms,
  tellOfLists,
  writeShopLists,
} from './shop-list-library.ts'

/** The DM swaps a shop's stock for that of a list; what the shop had becomes a list, unless one has it already. */
export const swapShopList = defineCommand({
  kind: 'shop-list-swap',
  onlyDm,
  schema: z.strictObject({
    shopId: storedId,
    listId: id,
    /** The shop's stock as the DM saw it, and the list. */
    before: seenFingerprint,
    listBefore: seenFingerprint,
    savedName: shopListName,
  }),
  describe: ({ listId, shopId, savedName }) =>
    `Swap shop stock to list ${listId} · shop ${shopId}; current stock saved as ${savedName}`,
  // Both the stock and the list must still be as the DM saw them, since the swap replaces one with
  // the other.
  terms: (table, { shopId, before, listId, listBefore }) => ({
    ...stockTerms(table, shopId, before),
    ...listTerms(table, listId, listBefore),
  }),
  run(context, { id: commandId, shopId, listId, savedName }) {
    const library = readShopLists(context.before.journal.shopLists)
    const shop = listedShop(context, shopId)
    // `save` is the name for a new list of the outgoing stock, or null when none is needed;
    // `keptIn` is the list that already holds that stock.
    const { list, outgoing, save, keptIn } = planShopListSwap(context.before, shopId, listId, savedName)
    if (!list) refuse('This shop list no longer exists. Refresh; nothing was changed.')
    assertListableStock(outgoing)

    const others = context.before.stock.filter((line) => line.shopId !== shopId)
    // Ids of other shops' lines are taken. This shop's own are left out, as its lines are leaving
    // and may come back under the same ids.
    const lines = stockLines(context, shopId, list.items, new Set(others.map((line) => line.id)))
    assertSuppliersKeepTheirs(context, shop, outgoing, lines)
    context.draft.stock = [...others, ...lines]
    // The id follows from the command's: the swap `to-winter` saves the old stock as
    // `to-winter-saved`.
    const saved = save === null ? [] : [{ id: derivedId(commandId, '-saved'), name: save, items: outgoing }]
    writeShopLists(context, {
      lists: [...library.lists, ...saved],
      active: { ...library.active, [shopId]: listId },
    })
    // A null `save` has two meanings, so `keptIn` is asked first; only without it does null mean
    // that the shelves were empty.
    const previous = keptIn
      ? `previous stock is already saved as ${keptIn.name}`
      : save === null
        ? 'the shop had no stock'
        : `previous stock saved as ${save} (${countOf(outgoing.length, 'item')})`
    tellOfLists(
      context,
      `${shop.name}: stock swapped to ${list.name} (${countOf(list.items.length, 'item')}); ${previous}`,
    )
  },
})

/** What a list puts into a shop. Lines that were there before come back under their ids. */
function stockLines(
  { before, run }: CommandContext,
  shopId: string,
  items: readonly ShopListItem[],
  taken: Set<string>,
): StockLine[] {
  // Without a trade economy both are empty, so no item keeps its trade link.
  const { commodities = [], exchanges = [] } = before.journal.tradeEconomy ?? {}
  return items.map(({ lineId, commodityId, tradeExchangeId, ...goods }, index) => {
    // An item keeps its remembered id unless another shop's line or an earlier item has it.
    // Otherwise the id comes from the command and the item's place, such as `to-winter-0`.
    const lineIdNow = lineId !== undefined && !taken.has(lineId) ? lineId : derivedId(run.command.id, `-${index}`)
    // Adding the id at once keeps two items with the same `lineId` from becoming two lines with
    // one id.
    taken.add(lineIdNow)
    // The two trade ids are kept together or dropped together: goods of an exchange that is gone
    // come back as plain goods, and so does a service.
    const isTraded =
      !goods.service &&
      commodityId !== undefined &&
      tradeExchangeId !== undefined &&
      findById(commodities, commodityId) &&
      findById(exchanges, tradeExchangeId)
    return { ...goods, id: lineIdNow, shopId, ...(isTraded && { commodityId, tradeExchangeId }) }
  })
}

/** A property that buys a line here would be left without its supplies. */
function assertSuppliersKeepTheirs(
  { before }: CommandContext,
  shop: Shop,
  outgoing: readonly ShopListItem[],
  lines: readonly StockLine[],
): void {
  const { suppliers, standingOrders } = readPropertyOperations(before.journal.propertyOperations)
  // Only active supply orders hold a swap back; paused ones do not.
  const ordered = standingOrders.flatMap(({ active, order }) => (active && order.kind === 'supply' ? order : []))
  for (const [buyer, way, needed] of [
    ['property supplier', 'Remove that supplier', suppliers],
    ['standing order', 'Pause that order', ordered],
  ] as const) {
    // A line is lost when a buyer needs its id and no new line has it. Goods of the same name
    // under another id don't help, as buyers refer to `stockId`.
    const lost = outgoing.find(
      ({ lineId }) => needed.some(({ stockId }) => stockId === lineId) && !findById(lines, lineId ?? ''),
    )
    must(
      !lost,
      `A ${buyer} buys ${lost?.name} from ${shop.name}. ${way} (Properties) before swapping its stock; nothing was changed.`,
    )
  }
}
