/*
 * Records an order for a service on the terms the customer was quoted. `run` checks who is
 * ordering and from whom, prices the request again on the current table, and builds the order. It
 * then books a coach, starts the work at once or leaves the order waiting for the DM. What `run`
 * returns is set against the customer's own quote in `terms`, so that nobody is bound to a price
 * or details they haven't seen.
 */
import { findById } from '../../base/index-of-id.ts'
import { must } from '../../base/refusal.ts'
import { sameParts } from '../../base/same-parts.ts'
import { z } from '../../base/schema.ts'
import { id, key } from '../../records/fields.ts'
import { serviceOrderRequestSchema } from '../../records/places/service-order-request.ts'
import { type ServiceOrderTerms, serviceOrderTermsSchema } from '../../records/places/service-order-terms.ts'
import type { ServiceOrder } from '../../records/places/service-order.ts'
import { readServices } from '../../records/places/services-state.ts'
import { customerOf, hiddenCustomer } from '../../rules/party/hidden-shop-mark.ts'
import { setOrderStatus } from '../../rules/places/order-status.ts'
import { noSuchAnimal } from '../../rules/services/order-particulars.ts'
import { quoteServiceOrder } from '../../rules/services/quote-service-order.ts'
import { serviceOrderTitle } from '../../rules/services/service-order-title.ts'
import { defineCommand } from '../define-command.ts'
import { inCoins, readSeen } from '../terms.ts'
import { bookCoach } from './book-coach.ts'
import {
  assertCustomer,
  assertProviderShown,
  clockOf,
  draftServices,
  playerLinkRefusal,
  writeServiceEvent,
} from './services.ts'
import { startServiceOrder } from './start-order.ts'

/** Somebody orders what a provider offers: it begins at once, or waits for the DM. */
export const serviceOrder = defineCommand({
  kind: 'service-order',
  forPlayers: true,
  playerLinkRefusal,
  schema: z.strictObject({
    providerId: id,
    offerKey: key,
    purseId: id,
    request: serviceOrderRequestSchema,
    /** The `before` of the quote that the customer agreed to. */
    before: z.string().max(2_000_000),
  }),
  describe: () => 'Order of a service · details kept in recovery export',
  takes: ({ request }) => request.contributions,
  alikeForPlayers: true,
  // Looks for an earlier order with the same provider, offer, purse and request, under another id.
  // The last one found is used, dated by its first history entry, or 0 if it has no history.
  alike(table, { id: orderId, request, ...sent }) {
    const same = readServices(table.journal.services).orders.findLast(
      (order) =>
        order.id !== orderId &&
        order.providerId === sent.providerId &&
        order.offerKey === sent.offerKey &&
        order.purseId === sent.purseId &&
        sameParts(order.request, request),
    )
    return same && { id: same.id, at: same.history[0]?.at ?? 0 }
  },
  run(context, { id: orderId, providerId, offerKey, purseId, request }) {
    const services = draftServices(context)
    assertCustomer(context, purseId)
    assertProviderShown(context, providerId)
    const animalIds = request.stabling?.animalHoldingIds ?? []
    // Each animal must be among the holdings shown to whoever orders. Without stabling the list is
    // empty and the check passes.
    must(
      animalIds.every((holdingId) => context.shownHolding(holdingId)),
      noSuchAnimal,
    )
    const { before, now } = context
    // The quote is made afresh from the table before the command, so the stored terms come from
    // the rules and not from what the customer sent.
    const { terms, staying } = quoteServiceOrder(before, providerId, offerKey, purseId, request)
    must(!findById(before.journal.services?.orders ?? [], orderId), 'This order has already been recorded.')
    const { day, minute } = clockOf(context)
    // The order starts as `requested` with no message or history; the branches below fill these
    // in. `hiddenCustomer` may add fields that mark whose order it is when the shop is hidden from
    // others.
    const order: ServiceOrder = {
      id: orderId,
      providerId,
      offerKey,
      purseId,
      ...hiddenCustomer(before, context.actor, { shopId: terms.shopId, purseId }),
      request,
      terms,
      orderedDay: day,
      orderedMinute: minute,
      progressDays: 0,
      status: 'requested',
      message: '',
      history: [],
    }
    // A route comes first, whatever the offer says about review, because a coach is decided as a
    // journey. The other offers start at once only if their review is `auto`.
    if (terms.route) bookCoach(context, order)
    else if (terms.review === 'auto') startServiceOrder(context, order, false)
    else setOrderStatus(order, 'requested', "Waiting for the DM's review. Nothing has been charged.", now)
    // The order joins the list once its status and message are settled.
    services.orders.push(order)
    // The wording follows the status reached above: an order that still waits was only requested.
    const done = order.status === 'requested' ? 'requested' : 'ordered'
    writeServiceEvent(context, `Service ${done}: ${serviceOrderTitle(order)}.`, { purseId: customerOf(order) })
    // The same shape is the third argument of `terms` below.
    return { now: terms, staying }
  },
  terms(_, { before }, { now, staying }) {
    const seen = readSeen(before, 'terms', serviceOrderTermsSchema)
    // A quote that says nothing about who stays is taken to agree with the present list.
    const seenStaying = readSeen(before, 'staying', z.array(id)) ?? staying
    // Only newcomers count: if `ana` was seen and now `ana` and `ben` stay, `ben` is left against
    // an empty list and the two differ. Somebody who has gone since makes no difference. The
    // second entry compares the price and what `asOrdered` picks out, so a change elsewhere in the
    // terms isn't held against the order.
    return {
      'Somebody else has just paid for tonight. Look at who stays before ordering again.': [
        staying.filter((each) => !seenStaying.includes(each)),
        [],
      ],
      'The price or details changed. Review again before ordering.': inCoins(
        now.priceCopper,
        seen?.priceCopper,
        asOrdered(now),
        seen && asOrdered(seen),
      ),
    }
  },
})

/** What the customer gets, when, and what they hand over for it. */
const asOrdered = ({ offer, workDays, components, route }: ServiceOrderTerms) => [
  offer.name,
  offer.output,
  workDays,
  components.map(({ holdingId, quantity }) => [holdingId, quantity]),
  route,
]
