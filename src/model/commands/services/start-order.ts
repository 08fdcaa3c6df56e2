/*
 * Starts an agreed order by changing the order passed in: guests are told first, then the charge,
 * the components, the paid time and the status follow in that order. Lessons leave early with
 * nothing charged, while other orders end up active or, when no work or delivery remains,
 * completed at once.
 */
import { derivedId } from '../../base/derived-id.ts'
import { findById } from '../../base/index-of-id.ts'
import { countOf } from '../../base/text.ts'
import type { ServiceOrder } from '../../records/places/service-order.ts'
import { setOrderStatus } from '../../rules/places/order-status.ts'
import { publicName } from '../../rules/party/public-name.ts'
import { serviceOrderTitle } from '../../rules/services/service-order-title.ts'
import type { CommandContext } from '../command-context.ts'
import { consumeLot } from '../consume-lot.ts'
import { tellOwners } from '../write-news.ts'
import { chargeService, clockOf } from './services.ts'

/** Charges an order that was agreed to, and begins it. Lessons are paid one by one. */
export function startServiceOrder(context: CommandContext, order: ServiceOrder, byDm: boolean): void {
  const { now } = context
  const { id, purseId, terms } = order
  const { lessons, letter, offer, components, priceCopper, shopId, shopName, workDays, beneficiaries } = terms
  // A missing payer only silences the notices here; for anything but lessons, chargeService then
  // refuses the order.
  const payer = findById(context.before.purses, purseId)
  const ordered = `${offer.name} · ${shopName}`
  // A DM who orders as a player would is told of as such, to whoever pays.
  const isPlayers = byDm || context.actor.role === 'player'
  for (const guest of beneficiaries)
    if (payer && isPlayers && guest.purseId !== purseId) {
      const text = `${publicName(context.before, payer)} ordered for ${guest.name}: ${ordered}`
      tellOwners(context, guest.purseId, text, { shopId })
    }
  // Returning here means lessons get no paid day and use up no components.
  if (lessons) {
    const agreed = byDm ? 'Agreed by the DM.' : 'Agreed.'
    return setOrderStatus(order, 'active', `${agreed} Each session is charged once, when the DM approves it.`, now)
  }
  const payment = {
    id: derivedId(id, '-payment'),
    purseId,
    copper: priceCopper,
    text: serviceOrderTitle(order),
    shopId,
  }
  // The price goes in positive and chargeService negates it: 500 copper posts as -500, and a purse
  // holding exactly 500 can still pay.
  chargeService(context, payment, 'service')
  for (const { holdingId, quantity, consumed } of components)
    if (holdingId && consumed) consumeLot(context, holdingId, quantity)
  // Read from the state before the command; the minute is 0 if the clock notes none.
  const { day, minute } = clockOf(context)
  Object.assign(order, { paidDay: day, paidMinute: minute } satisfies Partial<ServiceOrder>)
  const paid = byDm ? 'Approved and paid.' : 'Paid.'
  // Tested before the offer's time, so a letter is in transit whatever kind of time its offer has.
  if (letter) {
    const arrival = `In transit: it arrives after ${countOf(workDays, 'approved downtime day')}.`
    setOrderStatus(order, 'active', `${paid} ${arrival}`, now)
  } else if (offer.time.kind === 'downtime-days') {
    setOrderStatus(order, 'active', `${paid} Work advances only with DM-approved downtime.`, now)
  } else {
    // Nothing is left to wait for, so completion gets the same day and minute as payment.
    Object.assign(order, { completedDay: day, completedMinute: minute } satisfies Partial<ServiceOrder>)
    setOrderStatus(order, 'completed', `${paid} Recorded only; the DM updates character sheets.`, now)
  }
}
