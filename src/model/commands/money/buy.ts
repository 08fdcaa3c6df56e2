import { derivedId } from '../../base/derived-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id, quantity } from '../../records/fields.ts'
import type { Holding } from '../../records/items/holding.ts'
import type { Shop } from '../../records/shops/shop.ts'
import type { StockLine } from '../../records/shops/stock-line.ts'
import { attunementFromNotes } from '../../rules/items/attunement.ts'
import { isServiceHolding, stockCategory } from '../../rules/market/merchant-buys.ts'
import { creditMerchantPurse } from '../../rules/market/merchant-purse.ts'
import { charismaScore } from '../../rules/prices/negotiator.ts'
import { shopPriceBreakdown } from '../../rules/prices/shop-price-breakdown.ts'
import { defineCommand } from '../define-command.ts'
import { buyExpectation, checkExpectedPrice } from './expected-price.ts'

export const buy = defineCommand({
  kind: 'buy',
  schema: z.object({ stockId: id, purseId: id, quantity, expect: buyExpectation.optional() }),
  run(context, command) {
    const purse = context.ownAccount(command.purseId)
    const line = context.find('stock', command.stockId)
    const shop = line && context.find('shops', line.shopId)
    if (!line || !shop) refuse('Item or shop no longer exists.')
    checkExpectedPrice(command.expect, undefined, line.name)
    must(!shop.closed, 'This shop is closed.')
    must(
      line.quantity === null || line.quantity >= command.quantity,
      'Not enough stock. Refresh and choose a smaller quantity.',
    )

    const price = shopPriceBreakdown(shop, line.copper, charismaScore(purse, context.before.sheets), command.quantity)
    checkExpectedPrice(command.expect, price.unit)
    context.changeCoins(purse.id, -price.total)
    creditMerchantPurse(shop, price.total)
    if (line.quantity !== null) line.quantity -= command.quantity

    const holding = isServiceHolding(line)
      ? null
      : boughtHolding(derivedId(command.id, '-item'), purse.id, command.quantity, line, shop)
    if (holding) context.draft.holdings.push(holding)
    context.writeLedgerLine({
      purseId: purse.id,
      shopId: shop.id,
      summary: `Bought ${command.quantity} ${line.name} from ${shop.name}`,
      copper: -price.total,
      purchase: { stockId: line.id, quantity: command.quantity, holding },
    })
  },
})

/** The goods as the buyer holds them: valued at the shop's list price, whatever was paid. */
function boughtHolding(holdingId: string, purseId: string, units: number, line: StockLine, shop: Shop): Holding {
  return {
    id: holdingId,
    purseId,
    category: stockCategory(line, shop),
    name: line.name,
    kind: 'item',
    quantity: units,
    unitCopper: line.copper,
    notes: line.notes,
    ...attunementFromNotes(line.notes),
  }
}
