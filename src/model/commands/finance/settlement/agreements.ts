import { derivedId } from '../../../base/derived-id.ts'
import { formatCopper } from '../../../base/money/money-text.ts'
import { cutText } from '../../../base/text.ts'
import type { SettlementStep } from './settlement-step.ts'

export const settleAgreements: SettlementStep = (context, { quote, receipt, finance }) => {
  for (const { id, name, purseId, interest, balance } of quote.lines) {
    if (interest === 0) continue
    // No coins move by it, so the ledger doesn't tell of it.
    // A loan is called after its reason, which may end like a sentence.
    const told = `${name.replace(/\.$/, '')}: ${formatCopper(interest)} interest; ${formatCopper(balance)} owed.`
    context.writeEvent({
      id: derivedId(derivedId(receipt.id, `-${id}`), '-interest'),
      purseId,
      progressOf: id,
      summary: cutText(told, 500),
    })
  }
  finance.loans = quote.loans
  finance.rules = quote.rules
}
