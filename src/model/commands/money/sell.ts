import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id, quantity } from '../../records/fields.ts'
import { assertPropertyTransferable, removePropertyRecords } from '../../rules/estates/property-transfer.ts'
import { assertItemMovable } from '../../rules/items/item-movable.ts'
import { shownHolding } from '../../rules/items/shown-holding.ts'
import { assertMerchantBuys } from '../../rules/market/merchant-buys.ts'
import { quoteSaleToShop, saleTerms } from '../../rules/market/quote-sale.ts'
import { defineCommand } from '../define-command.ts'
import { checkExpectedPrice, sellExpectation } from './expected-price.ts'
import { recordSale } from './record-sale.ts'
import { assertShopReachable, hiddenShopMark, merchantPays } from './shop-trade.ts'

export const sell = defineCommand({
  kind: 'sell',
  ringsCoins: true,
  schema: z.object({ holdingId: id, shopId: id, quantity, expect: sellExpectation.optional() }),
  run(context, { id: commandId, holdingId, shopId, quantity: units, expect }) {
    const holding = context.find('holdings', holdingId)
    const shop = context.find('shops', shopId)
    if (!holding || !shop) refuse('Item or shop no longer exists.')
    const { purseId } = holding
    assertShopReachable(context, shop, purseId)
    must(!shop.closed, 'This shop is closed.')
    context.ownPurse(purseId)
    assertItemMovable(holding)
    if (holding.kind === 'property') assertPropertyTransferable(context.before, holdingId)
    assertMerchantBuys(holding, shop)
    must(holding.quantity >= units, 'Not enough items to sell.')

    const quote = quoteSaleToShop(holding, shop, units, saleTerms(context.before, context.actor.role))
    if (quote.refused) refuse(quote.refused)
    checkExpectedPrice(expect, { unit: quote.unit })
    merchantPays(context, shop, quote.total)
    context.changeCoins(purseId, quote.total)
    holding.quantity -= units
    context.writeLedgerLine({
      purseId,
      shopId,
      summary: `Sold ${units} ${shownHolding(holding).name} to ${shop.name}`,
      copper: quote.total,
      transactionType: 'sale',
      ...hiddenShopMark(context, shop, purseId),
      ...recordSale(context, { id: commandId, holding, shopId, quantity: units, copper: quote.total }),
    })
    if (holding.quantity > 0) return
    context.remove('holdings', holdingId)
    if (holding.kind === 'property') removePropertyRecords(context.draft, holdingId)
  },
})
