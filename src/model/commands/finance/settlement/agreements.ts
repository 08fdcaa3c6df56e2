import { derivedId } from '../../../base/derived-id.ts'
import { postFinanceMovement } from '../post-finance-movement.ts'
import type { SettlementStep } from './settlement-step.ts'

export const payAgreements: SettlementStep = (context, { quote, receipt, finance }) => {
  const { lines, loans, rules } = quote
  for (const { id, name, purseId, kind, paid } of lines) {
    const lenderId = kind === 'loan' ? loans.find((loan) => loan.id === id)?.lenderId : undefined
    const lineId = derivedId(receipt.id, `-${id}`)
    const text = `${receipt.name}: ${name}`
    const copper = kind === 'income' ? paid : -paid
    postFinanceMovement(context, { id: lineId, purseId, copper, text, transfer: Boolean(lenderId) })
    if (lenderId)
      postFinanceMovement(context, {
        id: derivedId(receipt.id, `-${id}-lender`),
        purseId: lenderId,
        copper: paid,
        text: `${text} repayment`,
        transfer: true,
      })
  }
  finance.loans = loans
  finance.rules = rules
}
