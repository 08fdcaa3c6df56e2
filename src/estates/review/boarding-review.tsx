import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { answerId } from '#model/base/derived-id.ts'
import { findById } from '#model/base/index-of-id.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import { reviewLink } from '#model/rules/review/review-queue.ts'
import type { ReviewCardProps } from '#shell/review/review-cards.ts'
import { ReviewDecisionCard } from '#shell/review/review-decision-card.tsx'

/** Somebody who wants aboard a ship or ashore, in every list of requests. */
export function BoardingReview(props: ReviewCardProps) {
  const { command } = useLedgerActions()
  const request = useLedgerValue(({ journal }) => findById(readFleet(journal.fleet).boarding, props.row.id))
  if (!request) return null
  const { id, action } = request
  const decide = (approve: boolean) =>
    command({
      kind: 'ship-board-review',
      id: answerId(id, approve ? 'approve' : 'deny'),
      requestId: id,
      before: request,
      approve,
    })
  return (
    <ReviewDecisionCard
      {...props}
      label="Ships"
      approveLabel={`Approve ${action}`}
      denyLabel={`Deny ${action}`}
      onApprove={() => decide(true)}
      onDeny={() => decide(false)}
      receiptHref={reviewLink(props.row)}
      receiptLabel="View ship"
    />
  )
}
