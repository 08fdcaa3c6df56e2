/*
 * Writes changed service orders into the draft, delivers those that are completed, and then writes
 * an event for each notice.
 */
import { derivedId } from '../../../base/derived-id.ts'
import { readServices } from '../../../records/places/services-state.ts'
import { deliverLetter } from '../../services/deliver-letter.ts'
import type { SettlementStep } from './settlement-step.ts'

export const finishServices: SettlementStep = (context, { quote: { services }, receipt }) => {
  if (!services) return
  const { before, draft } = context
  const stored = readServices(before.journal.services).orders
  for (const [place, order] of services.state.orders.entries()) {
    // Compares by identity, so an order completed earlier and left untouched by the quote is not
    // delivered a second time.
    if (order === stored[place]) continue
    draft.journal.services?.orders.splice(place, 1, order)
    if (order.status === 'completed') deliverLetter(context, order)
  }
  for (const [place, { orderId, purseId, summary }] of services.notices.entries())
    context.writeEvent({ id: derivedId(receipt.id, `-service-${place}`), purseId, progressOf: orderId, summary })
}
