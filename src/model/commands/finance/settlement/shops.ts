/*
 * Brings the quoted restock into the draft shop by shop: opening state, restock day, stock, and
 * last the merchant's purse, which is also told to the DM in an event.
 */
import { derivedId } from '../../../base/derived-id.ts'
import { formatCopper } from '../../../base/money/money-text.ts'
import { must } from '../../../base/refusal.ts'
import type { ShopRestockQuote } from '../../../records/finance/downtime-quote.ts'
import type { CommandContext } from '../../command-context.ts'
import type { SettlementStep } from './settlement-step.ts'

export const restockShops: SettlementStep = (context, { quote, receipt }) => {
  for (const plan of quote.market ?? []) openAndRestock(context, plan, receipt.id)
}

function openAndRestock(context: CommandContext, plan: ShopRestockQuote, receiptId: string): void {
  const { shopId, closed, lastRestockDay, stock, purse } = plan
  const shop = context.find('shops', shopId)
  // Without a schedule nothing of the plan is applied, not even its stock.
  if (!shop?.schedule) return
  shop.closed = closed
  shop.schedule.lastRestockDay = lastRestockDay
  for (const { id, after } of stock) {
    const line = context.find('stock', id)
    if (line) line.quantity = after
  }
  // A plan without a purse ends here, with its stock already written and no event.
  if (!purse) return
  // The refill sets a fixed sum, so a purse changed since the quote would lose that change.
  must(
    shop.merchantPurse === purse.before,
    "A merchant's purse changed after this preview. Recalculate before approving.",
  )
  shop.merchantPurse = purse.after
  const refill = `${formatCopper(purse.before)} → ${formatCopper(purse.after)}`
  context.writeEvent({
    id: derivedId(receiptId, `-purse-${shopId}`),
    dmOnly: true,
    shopId,
    summary: `${shop.name}: merchant purse refilled ${refill} (scheduled restock)`,
  })
}
