/*
 * Lets a player ask for a payment and the DM answer it. The request is stored as pending under the
 * id of its command and moves no coins. The decision finds it by that id, and only an approval
 * takes the money and books a ledger line; both answers close the request and leave an event.
 */
import { formatCopper } from '../../base/money/money-text.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { copper, id } from '../../records/fields.ts'
import { approvedPayment } from '../../records/ledger/ledger-line.ts'
import { defineCommand } from '../define-command.ts'

/** A player asks the DM to let a purse pay for something. */
export const paymentRequest = defineCommand({
  kind: 'payment-request',
  forPlayers: true,
  schema: z.object({ purseId: id, copper: copper.min(1), note: z.string().trim().min(1).max(1000) }),
  describe: ({ copper: amount, purseId }) => `Request ${formatCopper(amount)} spending · character ${purseId}`,
  run(context, { id: requestId, purseId, copper: amount, note }) {
    const purse = context.ownPurse(purseId)
    // The decision looks a request up by id alone, so two with the same id could not be told
    // apart.
    must(
      !context.before.journal.requests.some((request) => request.id === requestId),
      'That payment request ID already identifies a different request.',
    )
    context.draft.journal.requests.push({
      id: requestId,
      purseId,
      ...context.askerFor(purseId),
      copper: amount,
      note,
      at: context.now,
      status: 'pending',
    })
    context.writeEvent({ summary: `${purse.name} submitted a payment request`, kind: 'request', purseId })
  },
})

export const paymentDecision = defineCommand({
  kind: 'payment-decision',
  answers: 'payment',
  schema: z.object({ requestId: id, status: z.enum(['approved', 'denied']) }),
  describe: () => 'Decide about a payment',
  run(context, { requestId, status }) {
    const request = context.draft.journal.requests.find((entry) => entry.id === requestId)
    // This one test covers a missing request as well as a decided one, so an approval sent twice
    // can't pay twice.
    if (request?.status !== 'pending') refuse('This request is missing or already decided.')
    const { purseId, askedBy, copper: amount, note } = request
    if (status === 'approved') {
      // When the purse can't pay, the refusal ends the run before the request is marked as
      // approved.
      context.changeCoins(purseId, -amount)
      const summary = approvedPayment + note
      context.writeLedgerLine({ purseId, summary, copper: -amount, ...context.spentBy(purseId, askedBy) })
    }
    request.status = status
    context.writeEvent({ summary: `Payment request ${status}`, kind: 'request', purseId })
  },
})
