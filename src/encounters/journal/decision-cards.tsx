/*
 * Fills the shared review card for the two kinds of money request that the DM decides. Both
 * components spread the queue's props into ReviewDecisionCard and add labels and callbacks: a
 * payment is decided through decidePayment, a loan through the ledger's own action. The loan card
 * also looks up the request behind its row, to show the terms of a bank that lends the money.
 */
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { periodText } from '#model/base/text.ts'
import { bankProviderForLoan } from '#model/rules/services/bank-loans.ts'
import { editOutcome } from '#rooms/command-outcome.ts'
import { loanRequestAnchorId } from '#shell/links/anchors.ts'
import type { ReviewCardProps } from '#shell/review/review-cards.ts'
import { ReviewDecisionCard } from '#shell/review/review-decision-card.tsx'
import { decidePayment } from './decide-payment.ts'

/** What was denied moved no money: there is nothing to look at. */
const recordLabel = ({ decided }: ReviewCardProps, label: string) => (decided?.outcome === 'denied' ? undefined : label)

/** Money that a player wants to spend. */
export function PaymentDecisionCard(props: ReviewCardProps) {
  const { id } = props.row
  return (
    <ReviewDecisionCard
      {...props}
      label="Payment"
      approveLabel="Approve payment"
      denyLabel="Deny"
      onApprove={() => decidePayment(id, 'approved')}
      onDeny={() => decidePayment(id, 'denied')}
      receiptLabel={recordLabel(props, 'View receipt')}
    />
  )
}

/** Money that a player wants to borrow. */
export function LoanDecisionCard(props: ReviewCardProps) {
  const { decideLoan } = useLedgerActions()
  const { table, row } = props
  const { id } = row
  const request = findById(table.loans, id)
  // The lender is looked up by the request's note. If the request, the provider or its loan terms
  // are missing, this is undefined and neither hint is drawn. With a limit of 400, a request for
  // 400 shows no limit line and one for 401 does.
  const bank = request && bankProviderForLoan(table, request.note)?.link?.loan
  // A truthy result is swapped for the outcome of an edit; a falsy one goes back to the card as it
  // came.
  const decide = async (status: 'approved' | 'denied') => (await decideLoan(id, status)) && editOutcome()
  return (
    <ReviewDecisionCard
      {...props}
      id={loanRequestAnchorId(id)}
      label="Loan"
      approveLabel="Approve loan"
      denyLabel="Deny"
      onApprove={() => decide('approved')}
      onDeny={() => decide('denied')}
      receiptLabel={recordLabel(props, 'View loan record')}
    >
      {bank && bank.rateBps > 0 && (
        <p className="small hint">
          Lent on the bank’s terms: {bank.rateBps / 100}% {bank.compound ? 'compound' : 'simple'} interest every{' '}
          {periodText(bank.periodDays)}. You can change them in the Bank.
        </p>
      )}
      {bank && bank.maxCopper > 0 && request.copper > bank.maxCopper && (
        <p className="small hint">This bank lends up to {formatCopper(bank.maxCopper)}.</p>
      )}
    </ReviewDecisionCard>
  )
}
