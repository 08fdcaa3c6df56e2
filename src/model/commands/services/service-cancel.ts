/*
 * Ends an order at its customer's wish, in one of two ways. Lessons that are running or paused
 * stop taking new sessions, while any other order must still be waiting for the DM. In both cases
 * the new status and message are written first, because the news to the people concerned quotes
 * the order's message. Nothing is paid back here.
 */
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id } from '../../records/fields.ts'
import { serviceOrderSchema } from '../../records/places/service-order.ts'
import { customerOf } from '../../rules/party/hidden-shop-mark.ts'
import { setOrderStatus } from '../../rules/places/order-status.ts'
import { serviceOrderTitle } from '../../rules/services/service-order-title.ts'
import { lessonProgress } from '../../rules/training/training-counters.ts'
import { defineCommand } from '../define-command.ts'
import { tellOwners } from '../write-news.ts'
import { coachJourneyId } from './book-coach.ts'
import { draftOrder, playerLinkRefusal, orderTerms, writeServiceEvent } from './services.ts'

/** A customer takes a request back, or ends lessons. */
export const serviceCancel = defineCommand({
  kind: 'service-cancel',
  forPlayers: true,
  playerLinkRefusal,
  schema: z.strictObject({ orderId: id, before: serviceOrderSchema }),
  describe: ({ before }) => `Withdraw: ${serviceOrderTitle(before)}`,
  terms: orderTerms,
  run(context, { orderId }) {
    const { before, draft, now } = context
    const order = draftOrder(context, orderId)
    const { status, terms } = order
    const purseId = customerOf(order)
    // Lessons still at `requested` go to the other branch and are withdrawn like any other
    // request.
    if (terms.lessons && (status === 'active' || status === 'paused')) {
      // Sessions already taken may still wait for the DM, and ending the lessons doesn't waive
      // their fee. The message has to say so.
      const isOwing = lessonProgress(before, order).pending > 0
      const owed = isOwing ? 'those taken are still charged when the DM approves them.' : 'nothing more is charged.'
      setOrderStatus(order, 'cancelled', `Lessons ended. No new sessions; ${owed}`, now)
    } else {
      must(status === 'requested', 'Only a request waiting for the DM can be withdrawn.')
      setOrderStatus(order, 'cancelled', 'Withdrawn. Nothing was charged.', now)
      // A coach booking has a journey whose id is derived from the order's. It is cancelled along
      // with the order if it is still proposed or planned; in any other status it stays as it is.
      const journey = draft.journal.world?.journeys?.find((each) => each.id === coachJourneyId(orderId))
      if (journey?.status === 'proposed' || journey?.status === 'planned')
        Object.assign(journey, { status: 'cancelled', decidedAt: now } satisfies Partial<typeof journey>)
    }
    // The set keeps somebody who is both customer and pupil, or who ordered something without a
    // pupil, from being told twice.
    for (const id of new Set([purseId, terms.lessons?.pupilId ?? purseId]))
      tellOwners(context, id, `${serviceOrderTitle(order)}: ${order.message}`, { shopId: terms.shopId })
    writeServiceEvent(context, `Service request withdrawn: ${serviceOrderTitle(order)}.`, { purseId })
  },
})
