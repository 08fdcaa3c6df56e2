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
