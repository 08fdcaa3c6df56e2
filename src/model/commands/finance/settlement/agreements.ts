import { derivedId } from '../../../base/derived-id.ts'
import { formatCopper } from '../../../base/money/money-text.ts'
import { cutText } from '../../../base/text.ts'
import { postFinanceMovement } from '../post-finance-movement.ts'
import type { SettlementStep } from './settlement-step.ts'

export const payAgreements: SettlementStep = (context, { quote, receipt, finance }) => {
  const { lines, loans, rules } = quote
  for (const { id, name, purseId, kind, paid, interest, balance } of lines) {
    const lenderId = kind === 'loan' ? loans.find((loan) => loan.id === id)?.lenderId : undefined
    const lineId = derivedId(receipt.id, `-${id}`)
    const text = `${receipt.name}: ${name}`
    const copper = kind === 'income' ? paid : -paid
    postFinanceMovement(context, { id: lineId, purseId, copper, text, transfer: Boolean(lenderId) })
    // No coins move by it, so the ledger doesn't tell of it.
    // A loan is called after its reason, which may end like a sentence.
    if (interest > 0)
      context.writeEvent({
        id: derivedId(lineId, '-interest'),
        purseId,
        summary: cutText(
          `${name.replace(/\.$/, '')}: ${formatCopper(interest)} interest; ${formatCopper(balance)} owed.`,
          500,
        ),
      })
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
