/*
 * Sells units of a shop's stock line to a character: coins leave the buyer's purse and are
 * credited to the merchant, limited stock shrinks, and goods become a new holding. The checks on
 * reach, stock and price come before the first change. The trade is then recorded as a receipt, if
 * one is made, and as a ledger line that refers to it. The unit price and name that run returns
 * are held against what the buyer was shown.
 */
import { derivedId } from '../../base/derived-id.ts'
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { countOf } from '../../base/text.ts'
import { copper, id, quantity } from '../../records/fields.ts'
import type { Holding } from '../../records/items/holding.ts'
import type { Shop } from '../../records/shops/shop.ts'
import type { StockLine } from '../../records/shops/stock-line.ts'
import { attunementFromNotes } from '../../rules/items/attunement.ts'
import { isServiceHolding, stockCategory } from '../../rules/market/merchant-buys.ts'
import { creditMerchantPurse } from '../../rules/market/merchant-purse.ts'
import { quotePurchase } from '../../rules/market/quote-purchase.ts'
import { recordShopTradeReceipt } from '../../rules/trade/shop-trade-receipt.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'
import { inCoins } from '../terms.ts'
import {
  assertPriceShown,
  itemOrShopGone,
  negotiatorOf,
  priceChanged,
  sameTrade,
  shopInReach,
  soldOut,
} from './shop-trade.ts'

/** What the buyer was shown. */
const expectation = z.strictObject({ unit: copper, name: z.string().max(2000) })

export const buy = defineCommand({
  kind: 'buy',
  forPlayers: true,
  ringsCoins: true,
  showsAhead: true,
  schema: z.object({ stockId: id, purseId: id, quantity, expect: expectation.optional() }),
  describe: ({ quantity: units, purseId }) => `Purchase ${countOf(units, 'unit')} · character ${purseId}`,
  alikeForPlayers: true,
  alike: (table, { id: commandId, stockId, purseId, quantity: units }) =>
    sameTrade(table, { commandId, purseId }, ({ purchase }) => {
      // Reads back the purchase that run puts on the ledger line, so the two must keep the same
      // stockId and quantity fields.
      return purchase?.stockId === stockId && purchase.quantity === units
    }),
  run(context, { id: commandId, stockId, purseId, quantity: units }) {
    const purse = context.ownPurse(purseId)
    const line = context.find('stock', stockId)
    // To players, what has just gone from a shop is as far away as a shop elsewhere.
    const shop = shopInReach(context, line?.shopId, purseId, 'This')
    must(line, itemOrShopGone)
    must(!shop.closed, 'This shop is closed.')
    // A quantity of null means unlimited stock: it passes both checks and is not counted down
    // later. With 3 in stock, buying 3 leaves 0 and buying 4 is refused.
    must(line.quantity !== 0, soldOut)
    must(line.quantity === null || line.quantity >= units, 'Not enough stock. Refresh and choose a smaller quantity.')

    // The same offer is quoted and then checked against the price shown, so both judge the same
    // line, quantity and negotiator.
    const offer = { line, shop, quantity: units, negotiator: negotiatorOf(context, purse) }
    // Quoted on the state before the command, so the changes made below can't influence their own
    // price.
    const price = quotePurchase(context.before, offer)
    assertPriceShown(context, offer, price)
    context.changeCoins(purseId, -price.total)
    // The merchant is credited with the same total that the buyer pays.
    creditMerchantPurse(shop, price.total)
    if (line.quantity !== null) line.quantity -= units

    // A service leaves nothing to carry, so no holding is added and the ledger's purchase records
    // null for it.
    const holding = isServiceHolding(line) ? null : boughtHolding(context, { commandId, purseId, units, line, shop })
    if (holding) context.draft.holdings.push(holding)
    const receipt = recordShopTradeReceipt(context.draft, {
      id: commandId,
      at: context.now,
      line,
      purseId,
      direction: 'buy',
      quantity: units,
      copper: price.total,
    })
    // The amount is negative because it is seen from the buyer's purse, while the receipt holds
    // the same total as a positive number. Without a receipt the line has no trade entry.
    context.writeLedgerLine({
      purseId,
      shopId: shop.id,
      summary: `Bought ${units} ${line.name} from ${shop.name}`,
      copper: -price.total,
      transactionType: 'purchase',
      purchase: { stockId, quantity: units, holding },
      ...(receipt && { trade: { receiptId: receipt.id, leg: 'owner' } }),
    })
    return { unit: price.unit, name: line.name }
  },
  // Without an expectation there is nothing to compare. With one, a changed name counts as much as
  // a changed unit price.
  terms: (_, { expect }, { unit, name }) => expect && { [priceChanged]: inCoins(unit, expect.unit, name, expect.name) },
})

interface Purchase {
  commandId: string
  purseId: string
  units: number
  line: StockLine
  shop: Shop
}

/** The goods as the buyer holds them: valued at the shop's list price, whatever was paid. */
function boughtHolding({ before }: CommandContext, { commandId, purseId, units, line, shop }: Purchase): Holding {
  // Stays undefined if the campaign has no trade economy or the line names no known commodity; the
  // holding then goes without commodityId, weight and materialKey.
  const commodity = before.journal.tradeEconomy?.commodities.find(
    ({ id: commodityId }) => commodityId === line.commodityId,
  )
  // The id is derived from the command's id, which ties the holding to the purchase that made it.
  return {
    id: derivedId(commandId, '-item'),
    purseId,
    category: stockCategory(line, shop),
    name: line.name,
    kind: 'item',
    quantity: units,
    unitCopper: line.copper,
    notes: line.notes,
    ...attunementFromNotes(line.notes),
    ...(commodity && { commodityId: commodity.id, weight: commodity.weight }),
    ...(commodity?.materialKey && { materialKey: commodity.materialKey }),
  }
}
