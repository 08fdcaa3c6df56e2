/*
 * Stores the blacksmith's quoted state and writes one event for each notice, numbered by its place
 * so that ids differ within a receipt.
 */
import { derivedId } from '../../../base/derived-id.ts'
import type { SettlementStep } from './settlement-step.ts'

export const finishCommissions: SettlementStep = (context, { quote: { blacksmith }, receipt }) => {
  if (!blacksmith) return
  context.draft.journal.blacksmith = blacksmith.state
  for (const [place, { orderId, purseId, summary }] of blacksmith.notices.entries())
    context.writeEvent({ id: derivedId(receipt.id, `-smith-${place}`), purseId, progressOf: orderId, summary })
}
