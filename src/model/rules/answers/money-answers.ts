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

export const poolAnswers: Teller = ({ table, isOwn }) =>
  table.journal.events.flatMap(({ id, lootResolution }): Told[] => {
    const lots = lootResolution?.lots ?? []
    const won = lots.flatMap(({ name, awards }) =>
      awards.filter(({ purseId }) => isOwn(purseId)).map(({ quantity }) => `${name} × ${quantity}`),
    )
    const wasWanted = lots.some(({ claims }) =>
      claims.some(({ purseId, choice }) => choice !== 'pass' && isOwn(purseId)),
    )
    if (won.length === 0 && !wasWanted) return []
    const text =
      won.length > 0 ? `From the treasure pool: ${won.join(', ')}` : 'What you claimed in the pool went to others'
    return [{ id, status: 'resolved', text, href: '/party?section=pool' }]
  })
