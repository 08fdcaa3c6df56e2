import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { editOutcome } from '#rooms/command-outcome.ts'
import { loanRequestAnchorId } from '#shell/links/anchors.ts'
import type { ReviewCardProps } from '#shell/review/review-cards.ts'
import { ReviewDecisionCard } from '#shell/review/review-decision-card.tsx'
import { decidePayment } from './decide-payment.ts'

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
      receiptHref="/features/reports"
    />
  )
}

/** Money that a player wants to borrow. */
export function LoanDecisionCard(props: ReviewCardProps) {
  const { decideLoan } = useLedgerActions()
  const { id } = props.row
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
      receiptHref="/features/bank"
      receiptLabel="View loan record"
    />
  )
}
