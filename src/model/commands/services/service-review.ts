/*
 * Settles a request that waits for the DM. A denial needs a reason and charges nothing. An
 * approval checks that the price still holds, then starts and charges the order, and an answer
 * about an item is passed on after that. The order of these steps matters, since `tell` extends
 * the status change that `startServiceOrder` has just recorded.
 */
import { derivedId } from '../../base/derived-id.ts'
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { asSentence, cutText } from '../../base/text.ts'
import { id, trimmed } from '../../records/fields.ts'
import {
  type ServiceOrder,
  serviceOrderSchema,
  type ServiceReveal,
  serviceRevealSchema,
} from '../../records/places/service-order.ts'
import { identifyHolding } from '../../rules/items/identify-holding.ts'
import { customerOf } from '../../rules/party/hidden-shop-mark.ts'
import { setOrderStatus } from '../../rules/places/order-status.ts'
import { quoteOrderAgain } from '../../rules/services/service-order-checks.ts'
import { serviceOrderTitle } from '../../rules/services/service-order-title.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'
import { writeThread } from '../npcs/write-thread.ts'
import { clockOf, draftOrder, draftServices, onlyDm, orderTerms, writeServiceEvent } from './services.ts'
import { startServiceOrder } from './start-order.ts'

/** An NPC tells a customer what an item truly is. */
function answerIdentifyOrder(context: CommandContext, order: ServiceOrder, answer: ServiceReveal): void {
  // The answer goes into the thread and onto the order first, so both remain even if the item is
  // no longer found and the function stops there.
  const { draft, now: at } = context
  const { id, purseId, terms } = order
  const { npcId, npcName, item } = terms
  const { text, appendToNotes, rename } = answer
  writeThread(context, { npcId, purseId }, { id: derivedId(id, '-answer'), author: 'npc', text, at })
  order.reveal = answer
  const holding = item && context.find('holdings', item.holdingId)
  if (!holding) return
  // Identifying comes before renaming, so the event it writes can still give the item's true name:
  // "Odd ring is Ring of Mind Shielding", though the ring is then renamed "Ring of Quiet".
  identifyHolding(draft, holding, id, at, npcName)
  // The finding goes below the old notes on a line of its own; empty notes leave no blank line.
  const found = `Day ${clockOf(context).day} · identified by ${npcName}: ${text}`
  if (appendToNotes) holding.notes = [holding.notes, found].filter(Boolean).join('\n')
  if (rename) holding.name = rename
}

/** The DM agrees to an order, or doesn't. */
export const serviceReview = defineCommand({
  kind: 'service-review',
  onlyDm,
  answers: 'service',
  schema: z.strictObject({
    orderId: id,
    before: serviceOrderSchema,
    decision: z.enum(['approve', 'deny']),
    reason: trimmed(0, 1000),
    /** What is found out about an item. */
    reveal: serviceRevealSchema.optional(),
  }),
  describe: () => 'Decide about a service',
  takes: ({ before }) => before.request.contributions,
  terms: orderTerms,
  run(context, { orderId, before: seen, decision, reason, reveal }) {
    draftServices(context)
    const { before, now } = context
    const order = draftOrder(context, orderId)
    const { terms } = order
    const isAccepted = decision === 'approve'
    must(order.status === 'requested', 'This request has already been decided.')
    must(!terms.route, 'A coach booking is decided as a journey: approve or deny its journey request.')
    // An answer is refused with a denial, and also with an order that isn't about an item.
    must(!reveal || (isAccepted && terms.item), 'Only an Identify approval carries an answer.')
    if (isAccepted) {
      // The request is priced again on the present table and compared with the price stored in the
      // order. A request made at 1000 copper isn't approved once the same service costs 1200.
      must(
        quoteOrderAgain(before, seen).terms.priceCopper === terms.priceCopper,
        'The price changed since the request. Deny it and ask the player to request again.',
      )
      // The other half of the rule above: an order about an item can't be approved without an
      // answer, as the answer is what is being paid for.
      must(reveal || !terms.item, `Write what ${terms.npcName} says before approving.`)
      startServiceOrder(context, order, true)
      if (reveal) {
        answerIdentifyOrder(context, order, reveal)
        tell(order, `Answered and paid. The answer is in your thread with ${terms.npcName}.`)
      }
      if (reason) {
        // The reason is kept by itself in `answer` and also added to the message, after whatever
        // the start or the answer has put there.
        order.answer = reason
        tell(order, `${order.message} ${reason}`)
      }
    } else {
      // The schema allows an empty reason because an approval may go without one; a denial may
      // not.
      must(reason, 'Give the player a reason for the denial.')
      setOrderStatus(order, 'denied', cutText(`${asSentence(reason)} Nothing was charged.`, 1000), now)
    }
    const done = isAccepted ? 'approved' : 'denied'
    writeServiceEvent(context, `Service request ${done}: ${serviceOrderTitle(order)}.`, { purseId: customerOf(order) })
  },
})

/** Says more of the change that was just made. */
function tell(order: ServiceOrder, message: string): void {
  // Changes the message and the latest history note together, so the two stay equal and no further
  // history entry appears. An approval thus reads as one step, however many times it is added to.
  order.message = cutText(message, 1000)
  const last = order.history.at(-1)
  if (last) last.note = order.message
}
