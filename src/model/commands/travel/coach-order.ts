/*
 * Closes the coach booking behind a journey, either once the fare is paid or when the journey
 * falls through. Both paths look for the order in the draft among those still requested and do
 * nothing without one, then end in the same status change.
 */
import { asSentence, cutText } from '../../base/text.ts'
import { parseFinance } from '../../records/finance/finance-state.ts'
import type { Journey } from '../../records/party/journey.ts'
import type { ServiceOrder } from '../../records/places/service-order.ts'
import { setOrderStatus } from '../../rules/places/order-status.ts'
import { coachFareLineId } from '../../rules/travel/coach-fare.ts'
import type { CommandContext } from '../command-context.ts'

/** The coach has left: its fare was just paid. */
export function completeCoachOrder(context: CommandContext, orderId: string): void {
  const order = requestedOrder(context, orderId)
  if (!order) return
  // A missing fare line is passed over and the order is still completed.
  const payment = context.draft.ledger.find(({ id }) => id === coachFareLineId(orderId))
  if (payment) payment.shopId = order.terms.shopId
  // Payment and completion share one stamp, read from before the command, so days that pass within
  // it don't count.
  const { day, minuteOfDay = 0 } = parseFinance(context.before.journal.finance)
  Object.assign(order, { paidDay: day, paidMinute: minuteOfDay, completedDay: day, completedMinute: minuteOfDay })
  close(context, order, 'completed', 'Departed. The fare was charged once when the DM approved departure.')
}

/** A journey that comes to nothing takes the coach's booking with it. */
export function cancelCoachOrder(context: CommandContext, { status, reason, costs: { fare } }: Journey): void {
  const order = fare && requestedOrder(context, fare.orderId)
  if (!order) return
  if (status !== 'denied')
    return close(context, order, 'cancelled', 'The journey request was withdrawn. Nothing was charged.')
  // The DM's reason is quoted only if marked for the player; otherwise the empty text is filtered
  // out and leaves no double space.
  const told = reason?.showToPlayer && reason.text ? asSentence(reason.text) : ''
  const words = ['The DM denied the journey.', told, 'Nothing was charged.']
  close(context, order, 'denied', words.filter(Boolean).join(' '))
}

function requestedOrder({ draft }: CommandContext, orderId: string): ServiceOrder | undefined {
  return draft.journal.services?.orders.find(({ id, status }) => id === orderId && status === 'requested')
}

function close({ now }: CommandContext, order: ServiceOrder, status: ServiceOrder['status'], message: string): void {
  setOrderStatus(order, status, cutText(message, 1000), now)
}
