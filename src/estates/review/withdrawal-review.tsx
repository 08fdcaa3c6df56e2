/*
 * Shows the DM which goods a player wants out of storage and why, and sends approval or denial
 * through decide as one command. Cancelling is a third way out, folded away with a form of its own
 * that doesn't pass through decide.
 */
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { canonicalJson } from '#model/base/canonical-json.ts'
import { answerTo } from '#model/base/derived-id.ts'
import { findById } from '#model/base/index-of-id.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import { GoodsInTruth } from '#shell/review/goods-in-truth.tsx'
import type { ReviewCardProps } from '#shell/review/review-cards.ts'
import { ReviewDecisionCard } from '#shell/review/review-decision-card.tsx'
import { SmallFold } from '../operations/small-fold.tsx'
import { WithdrawalDecisionForm } from '../storage/withdrawal-decision-form.tsx'

/** Goods that a player wants out of a property's storage, in every list of requests. */
export function WithdrawalReview(props: ReviewCardProps) {
  const { command } = useLedgerActions()
  const request = findById(readPropertyOperations(props.table.journal.propertyOperations).withdrawals, props.row.id)
  // No request of that id, no card.
  if (!request) return null
  // The request goes along as canonical JSON text, which records the state that was decided on,
  // and answerTo binds the answer to its id. Approval sends an empty reason; denial sends what the
  // DM wrote, which may be left out.
  const decide = (status: 'approved' | 'denied', reason: string) =>
    command(
      answerTo(request.id, {
        kind: 'estate-withdrawal-review',
        requestId: request.id,
        before: canonicalJson(request),
        status,
        reason,
      }),
    )
  return (
    <ReviewDecisionCard
      {...props}
      label="Property"
      approveLabel="Approve withdrawal"
      denyLabel="Deny withdrawal"
      onApprove={() => decide('approved', '')}
      onDeny={(reason) => decide('denied', reason)}
      denyReason="optional"
      denyReasonLabel="Withdrawal decision reason (optional)"
      receiptLabel="View storage"
    >
      <GoodsInTruth sides={[{ items: [request] }]} />
      {request.reason && <p className="say">{request.reason}</p>}
      <SmallFold title="Cancel instead" isQuiet>
        <WithdrawalDecisionForm request={request} status="cancelled" />
      </SmallFold>
    </ReviewDecisionCard>
  )
}
