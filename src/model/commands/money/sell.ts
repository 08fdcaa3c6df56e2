/*
 * Sells some units of one lot to a shop. The run first checks the lot, the shop and the number of
 * units, then asks for a quote, and everything that moves afterwards follows that quote: the
 * merchant's purse, the seller's coins, the lot and the ledger. The unit price that the run
 * returns goes on to the terms, which hold it against what the client expected. The summary in the
 * ledger also serves to recognise an earlier sale like this one.
 */
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { countOf } from '../../base/text.ts'
import { copper, id, quantity } from '../../records/fields.ts'
import type { Holding } from '../../records/items/holding.ts'
import { assertPropertyTransferable, removePropertyRecords } from '../../rules/estates/property-transfer.ts'
import { assertItemMovable } from '../../rules/items/item-movable.ts'
import { toldHolding } from '../../rules/items/told-holding.ts'
import { merchantBuysFault } from '../../rules/market/merchant-buys.ts'
import { quoteSaleToShop } from '../../rules/market/quote-sale.ts'
import { defineCommand } from '../define-command.ts'
import { inCoins, latestOf } from '../terms.ts'
import { recordSale } from './record-sale.ts'
import { assertPayoutShown, itemOrShopGone, merchantPays, priceChanged, shopInReach } from './shop-trade.ts'

export const sell = defineCommand({
  kind: 'sell',
  forPlayers: true,
  ringsCoins: true,
  schema: z.object({
    holdingId: id,
    shopId: id,
    quantity,
    expect: z.strictObject({ unit: copper }).optional(),
  }),
  describe: ({ quantity: units, holdingId }) => `Sell ${countOf(units, 'unit')} · item ${holdingId}`,
  alikeForPlayers: true,
  // Finds the latest sale of the same goods by its summary, such as "Sold 2 Rope to ". The shop is
  // compared by id, so the text stops before its name. A lot that is gone matches nothing.
  alike(table, { id: commandId, holdingId, shopId, quantity: units }) {
    const holding = findById(table.holdings, holdingId)
    if (!holding) return undefined
    const start = `${soldText(holding, units)} to `
    // What the party sells is gone for all of them: only who buys means something for themselves.
    return latestOf(table.ledger, ({ id: lineId, purseId, shopId: at, summary }) => {
      return lineId !== commandId && purseId === holding.purseId && at === shopId && summary.startsWith(start)
    })
  },
  takes: (lot) => [lot],
  run(context, { id: commandId, holdingId, shopId, quantity: units }) {
    const holding = context.find('holdings', holdingId)
    // Somebody else's goods answer as none: players don't see all of them.
    must(holding && context.owns(holding.purseId), itemOrShopGone)
    const { purseId } = holding
    const shop = shopInReach(context, shopId, purseId)
    must(!shop.closed, 'This shop is closed.')
    assertItemMovable(holding)
    if (holding.kind === 'property') assertPropertyTransferable(context.before, holdingId)
    const fault = merchantBuysFault(holding, shop, context.actor.role)
    if (fault) refuse(fault)
    must(holding.quantity >= units, 'Not enough items to sell.')

    const sale = { holding, shop, quantity: units, role: context.actor.role }
    const quote = quoteSaleToShop(context.before, sale)
    if (quote.refused) refuse(quote.refused)
    assertPayoutShown(context, sale, quote)
    // A shortfall may be put off here instead of refused; the sale then goes on with the full
    // total.
    merchantPays(context, shop, quote.total)
    context.changeCoins(purseId, quote.total)
    holding.quantity -= units
    context.writeLedgerLine({
      purseId,
      shopId,
      summary: `${soldText(holding, units)} to ${shop.name}`,
      copper: quote.total,
      transactionType: 'sale',
      ...recordSale(context, { id: commandId, holding, shopId, quantity: units, copper: quote.total }),
    })
    // The lot goes last, because the ledger line above still reads its name and purse.
    if (holding.quantity === 0) context.remove('holdings', holdingId)
    if (holding.quantity === 0 && holding.kind === 'property') removePropertyRecords(context.draft, holdingId)
    return quote.unit
  },
  terms: (_, { expect }, unit) => expect && { [priceChanged]: inCoins(unit, expect.unit) },
})

/**
 * Both the ledger line and the search for a like sale use this wording; if they differed, no
 * earlier sale would be found.
 */
const soldText = (holding: Holding, units: number) => `Sold ${units} ${toldHolding(holding).name}`
