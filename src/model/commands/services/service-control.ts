/*
 * Changes orders that are already under way, by the DM's hand. Pausing, resuming and cancelling go
 * through the rules for ordered work, which give the next status. Delivering and returning are for
 * a letter held on arrival and take their own path through `decideHeldLetter`. Each path sets the
 * status with the DM's reason and ends with an event for the customer.
 */
import { findById } from '../../base/index-of-id.ts'
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { cutText } from '../../base/text.ts'
import { id, trimmed } from '../../records/fields.ts'
import { type ServiceOrder, serviceOrderSchema } from '../../records/places/service-order.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { customerOf } from '../../rules/party/hidden-shop-mark.ts'
import { setOrderStatus } from '../../rules/places/order-status.ts'
import { isHeldLetter } from '../../rules/services/letters.ts'
import { serviceOrderTitle } from '../../rules/services/service-order-title.ts'
import type { CommandContext } from '../command-context.ts'
import { controlWork } from '../ordered-work.ts'
import { defineCommand } from '../define-command.ts'
import { writeNews } from '../write-news.ts'
import { deliverLetter } from './deliver-letter.ts'
import { clockOf, draftOrder, draftServices, onlyDm, orderTerms, writeServiceEvent } from './services.ts'

/** The DM lets work rest or go on or ends it, and decides on letters whose recipient couldn't be found. No money moves. */
export const serviceControl = defineCommand({
  kind: 'service-control',
  onlyDm,
  schema: z.strictObject({
    orderId: id,
    before: serviceOrderSchema,
    action: z.enum(['pause', 'resume', 'cancel', 'deliver', 'return']),
    reason: trimmed(1, 1000),
  }),
  describe: () => 'Change the progress of a service',
  terms: orderTerms,
  run(context, { orderId, action, reason }) {
    draftServices(context)
    const order = draftOrder(context, orderId)
    const purseId = customerOf(order)
    const title = serviceOrderTitle(order)
    // These two actions return early, so `controlWork` below gets only `pause`, `resume` or
    // `cancel`. The news is written after the decision, because it quotes the message that the
    // decision has just set.
    if (action === 'deliver' || action === 'return') {
      decideHeldLetter(context, order, action, reason)
      const done = action === 'deliver' ? 'delivered' : 'returned'
      writeNews(context, purseId, { shopId: order.terms.shopId, text: `${title}: ${order.message}` })
      return writeServiceEvent(context, `Letter ${done}: ${title}.`, { purseId })
    }
    const refusal = 'This order cannot make that status change.'
    // `controlWork` is handed the refusal for a change that the order can't make, and its result
    // is the status written next.
    const next = controlWork(context, order, { action, reason, title, refusal })
    setOrderStatus(order, next, reason, context.now)
    writeServiceEvent(context, `Service order ${action}: ${title}.`, { purseId })
  },
})

/**
 * Settles a held letter for good: a return ends the order as cancelled, a delivery completes it
 * and puts the text into the thread.
 */
function decideHeldLetter(
  context: CommandContext,
  order: ServiceOrder,
  action: 'deliver' | 'return',
  reason: string,
): void {
  const { before, now } = context
  const { letter } = order.terms
  // Both conditions matter: `isHeldLetter` looks at the state of the order, and testing `letter`
  // lets its fields be read below.
  must(letter && isHeldLetter(order), 'Only a letter held on arrival can be delivered or returned.')
  if (action === 'return') {
    const returned = `Returned to sender. Nothing is refunded. ${reason}`
    // The reason alone may have 1000 characters, so with the words before it the message can grow
    // too long and is cut.
    return setOrderStatus(order, 'cancelled', cutText(returned, 1000), now)
  }
  const { recipientNpcId, recipientName } = letter
  // The recipient only has to exist, not to be visible to players. A letter held because its
  // recipient is hidden can thus still be delivered.
  must(
    findById(readWorld(before.journal.world).npcs, recipientNpcId),
    `${recipientName} no longer exists. Return the letter instead.`,
  )
  const { day, minute } = clockOf(context)
  // A day and minute of completion that are already recorded are kept; otherwise the present clock
  // fills them in.
  order.completedDay ??= day
  order.completedMinute ??= minute
  const delivered = `Delivered by the DM. In your thread with ${recipientName}. ${reason}`
  setOrderStatus(order, 'completed', cutText(delivered, 1000), now)
  deliverLetter(context, order)
}
