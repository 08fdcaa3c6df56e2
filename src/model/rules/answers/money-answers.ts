import { findById } from '../../base/index-of-id.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import type { PaymentRequest } from '../../records/journal/payment-request.ts'
import { decisionText, type Teller, type Told } from './answer.ts'

type Money = Pick<PaymentRequest, 'id' | 'purseId' | 'askedBy' | 'status' | 'note'>

/** Of what somebody asked for the party's fund, the others who spend from it asked nothing. */
const answersOf = (requests: readonly Money[], isOwn: (purseId: string) => boolean) =>
  requests.flatMap(({ id, purseId: payerId, askedBy: purseId = payerId, status, note }): Told[] => {
    if (status === 'pending' || !isOwn(purseId)) return []
    return [{ id, status, purseId, text: decisionText('request', status, note), href: '/features/bank' }]
  })

export const paymentAnswers: Teller = ({ table, isOwn }) => answersOf(table.journal.requests, isOwn)

export const loanAnswers: Teller = ({ table, isOwn }) => answersOf(table.loans, isOwn)

/** What fell due and couldn't be paid, for as long as it is owed: the next coins go there. Properties tell of their own. */
export const owedAnswers: Teller = ({ table: { purses, journal }, isOwn }) => {
  const { rules = [], loans = [] } = journal.finance ?? {}
  const debts = [
    ...rules.filter(({ estateOperation }) => !estateOperation).map((rule) => ({ ...rule, owed: rule.arrears })),
    ...loans.map((loan) => ({ ...loan, owed: loan.due })),
  ]
  return debts
    .filter(({ owed, purseId }) => owed > 0 && isOwn(purseId))
    .map(({ id, name, purseId, owed }): Told => {
      const text = `${findById(purses, purseId)?.name ?? 'Your purse'} owes ${formatCopper(owed)}: ${name}`
      return { id: `${id}:owed`, status: 'owed', purseId, text, href: '/features/finances', stays: true }
    })
}
