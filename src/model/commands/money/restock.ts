/*
 * Adds the same quantity to each limited stock line of a shop and then, if a refill is due, tops
 * up the merchant's purse. The restocking and the refill get separate events, because the second
 * is for the DM only.
 */
import { derivedId } from '../../base/derived-id.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id, quantity } from '../../records/fields.ts'
import { merchantRefillStep } from '../../rules/market/merchant-purse.ts'
import { defineCommand } from '../define-command.ts'

const fullestStock = 100_000
/**
 * The search for an earlier restock recognises events by this beginning, so the summary written
 * below must keep it.
 */
const restocked = 'Restocked '

export const restock = defineCommand({
  kind: 'restock',
  schema: z.object({ shopId: id, quantity }),
  alike: ({ journal }, { id: commandId, shopId }) =>
    journal.events.findLast(
      (event) => event.shopId === shopId && event.summary.startsWith(restocked) && !event.id.startsWith(commandId),
    ),
  describe: () => 'Restock a shop',
  run(context, command) {
    const shop = context.find('shops', command.shopId) ?? refuse('Shop no longer exists.')
    for (const [place, { shopId }] of context.before.stock.entries()) {
      const line = shopId === shop.id ? context.draft.stock[place] : undefined
      // Null stands for a stock without limit, and adding to it would turn it into a number.
      if (!line || line.quantity === null) continue
      line.quantity += command.quantity
      // One line above 100,000 refuses the whole restock, including lines already raised.
      must(line.quantity <= fullestStock, 'Stock quantity is too large.')
    }
    context.writeEvent({
      summary: `${restocked}${shop.name}: +${command.quantity} per finite stock line`,
      shopId: shop.id,
    })
    const refill = merchantRefillStep(shop)
    if (!refill) return
    shop.merchantPurse = refill.after
    context.writeEvent({
      id: derivedId(command.id, '-purse'),
      summary: `${shop.name}: merchant purse refilled ${formatCopper(refill.before)} → ${formatCopper(refill.after)}`,
      dmOnly: true,
    })
  },
})
