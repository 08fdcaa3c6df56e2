/*
 * Turns a finished commission into an item in the customer's holdings and marks the order as
 * claimed. Both checks come before the first change: the order must be ready, and the customer
 * must be able to collect it. The item and the order's closing fields are then written to the same
 * draft.
 */
import { derivedId } from '../../base/derived-id.ts'
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id } from '../../records/fields.ts'
import { parseFinance } from '../../records/finance/finance-state.ts'
import { smithOrderSchema } from '../../records/smithing/smith-order.ts'
import { customerOf } from '../../rules/party/hidden-shop-mark.ts'
import { canCollect } from '../../rules/services/presence.ts'
import { commissionNotes } from '../../rules/smithing/commission.ts'
import { defineCommand } from '../define-command.ts'
import { draftOrder, orderTerms, playerLinkRefusal, writeSmithEvent } from './smithing.ts'

/** A customer fetches the finished item at the forge. */
export const smithClaim = defineCommand({
  kind: 'smith-claim',
  forPlayers: true,
  playerLinkRefusal,
  schema: z.strictObject({ orderId: id, before: smithOrderSchema }),
  describe: ({ before }) => `Collect ${before.terms.design.name}`,
  terms: orderTerms,
  run(context, { orderId }) {
    const order = draftOrder(context, orderId)
    const { purseId, terms } = order
    // Claiming moves the status away from ready, so this check also stops a second collection of
    // the same order.
    must(order.status === 'ready', 'This commission is not ready for collection or has already been collected.')
    must(canCollect(context.before, order), 'Visit the original forge to collect the completed item.')
    // An order with id "order" yields the holding "order-crafted". Its unit price is the agreed
    // value of the item, not what the customer paid.
    context.draft.holdings.push({
      id: derivedId(orderId, '-crafted'),
      purseId,
      name: terms.design.name,
      kind: 'item',
      quantity: 1,
      unitCopper: terms.valueCopper,
      weight: terms.weight,
      category: 'smith',
      notes: commissionNotes(order),
    })
    order.status = 'claimed'
    // This is the day of collection, which can be later than the day on which the work was
    // completed.
    order.claimedDay = parseFinance(context.before.journal.finance).day
    order.message = 'Collected into inventory.'
    writeSmithEvent(context, 'claim', { purseId: customerOf(order) })
  },
})
