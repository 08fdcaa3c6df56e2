/*
 * Turns a finished order into an item in the paying purse's inventory. The order must be `ready`
 * and its customer in the right place, and its offer must produce a holding. The item is built
 * from the terms stored in the order, so later changes to the provider's offer don't alter it.
 * Marking the order `claimed` afterwards is what makes a second attempt fail at the first check.
 */
import { derivedId } from '../../base/derived-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id } from '../../records/fields.ts'
import { serviceOrderSchema } from '../../records/places/service-order.ts'
import { customerOf } from '../../rules/party/hidden-shop-mark.ts'
import { setOrderStatus } from '../../rules/places/order-status.ts'
import { canCollect } from '../../rules/services/presence.ts'
import { serviceOrderTitle } from '../../rules/services/service-order-title.ts'
import { defineCommand } from '../define-command.ts'
import { clockOf, draftOrder, playerLinkRefusal, orderTerms, writeServiceEvent } from './services.ts'

/** A customer fetches what was made. */
export const serviceClaim = defineCommand({
  kind: 'service-claim',
  forPlayers: true,
  playerLinkRefusal,
  schema: z.strictObject({ orderId: id, before: serviceOrderSchema }),
  describe: ({ before }) => `Collect: ${serviceOrderTitle(before)}`,
  terms: orderTerms,
  run(context, { orderId }) {
    const { before, draft, now } = context
    const order = draftOrder(context, orderId)
    const { purseId, terms, orderedDay } = order
    must(order.status === 'ready', 'This order is not ready to collect, or was already collected.')
    // Presence is judged on the table as it was before this command.
    must(canCollect(before, order), `Return to ${terms.shopName} with the paying character to collect.`)
    const { output } = terms.offer
    // The check also narrows the type: the fields read from `output` below belong to the holding
    // kind.
    if (output.kind !== 'holding') return refuse('This order has nothing to collect.')
    const { day: today } = clockOf(context)
    // An order without a finishing day counts as finished today, so the note below has a day to
    // name.
    const { completedDay = today } = order
    // The id comes from the order, so order `o` gives holding `o-crafted`. An order with `askedBy`
    // leaves shop and place out of the notes, since others who share the purse can read them.
    // Empty notes are dropped before the lines are joined.
    draft.holdings.push({
      id: derivedId(orderId, '-crafted'),
      purseId,
      name: output.name,
      kind: 'item',
      quantity: terms.units,
      unitCopper: output.unitCopper,
      weight: output.weight,
      category: output.category || 'service',
      notes: [
        output.notes,
        `Made by ${terms.npcName}${order.askedBy ? '' : ` at ${terms.shopName}, ${terms.placeName}`}.`,
        `Ordered campaign day ${orderedDay}; finished campaign day ${completedDay}; collected campaign day ${today}.`,
        `Order record: ${orderId}.`,
      ]
        .filter(Boolean)
        .join('\n'),
    })
    order.claimedDay = today
    setOrderStatus(order, 'claimed', 'Collected into inventory.', now)
    writeServiceEvent(context, `Service order collected: ${serviceOrderTitle(order)}.`, { purseId: customerOf(order) })
  },
})
