import type { ActivityEvent } from '../../records/journal/activity-event.ts'
import type { PaymentRequest } from '../../records/journal/payment-request.ts'
import { decisionText, type Teller, type Told } from './answer.ts'

type Money = Pick<PaymentRequest, 'id' | 'purseId' | 'status' | 'note'>

function answered({ id, purseId, status, note }: Money): Told[] {
  if (status === 'pending') return []
  return [{ id, status, purseId, text: decisionText('request', status, note), href: '/features/bank' }]
}

export const paymentAnswers: Teller = ({ table, isOwn }) =>
  table.journal.requests.filter(({ purseId }) => isOwn(purseId)).flatMap(answered)

export const loanAnswers: Teller = ({ table, isOwn }) =>
  table.loans.filter(({ purseId }) => isOwn(purseId)).flatMap(answered)

/** The last time that something was divided which a character claimed or got: earlier entries may load later. */
export const poolAnswers: Teller = ({ table, isOwn }) => {
  const concerns = ({ lootResolution }: ActivityEvent) =>
    lootResolution?.lots.some(({ claims, awards }) =>
      [...claims.filter(({ choice }) => choice !== 'pass'), ...awards].some(({ purseId }) => isOwn(purseId)),
    )
  const event = table.journal.events.findLast(concerns)
  if (!event) return []
  const won = (event.lootResolution?.lots ?? []).flatMap(({ name, awards }) =>
    awards.filter(({ purseId }) => isOwn(purseId)).map(({ quantity }) => `${name} × ${quantity}`),
  )
  const text =
    won.length > 0
      ? `From the treasure pool: ${won.join(', ')}`
      : 'What you claimed in the treasure pool went to others'
  return [{ id: event.id, status: 'resolved', text, href: '/party?section=pool' }]
}
