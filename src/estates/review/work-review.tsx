import { useLedgerActions, useLedgerValue } from '#ledger/use-ledger.ts'
import { derivedId } from '#model/base/derived-id.ts'
import { findById } from '#model/base/index-of-id.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import { reviewLink } from '#model/rules/review/review-queue.ts'
import type { ReviewCardProps } from '#shell/review/review-cards.ts'
import { ReviewDecisionCard } from '#shell/review/review-decision-card.tsx'
import { PropertyJobCard } from '../work/property-job-card.tsx'

/** Work that a player planned at a property, in every list of requests. */
export function WorkReview(props: ReviewCardProps) {
  const { command } = useLedgerActions()
  const job = useLedgerValue(({ journal }) =>
    findById(readPropertyOperations(journal.propertyOperations).jobs, props.row.id),
  )
  if (!job) return null
  const decide = (status: 'active' | 'denied') =>
    command({
      kind: 'estate-job',
      id: derivedId(job.id, `-${status}`),
      before: job,
      job: { ...job, status },
    })
  return (
    <ReviewDecisionCard
      {...props}
      label="Property"
      approveLabel="Approve work"
      denyLabel="Deny work"
      onApprove={() => decide('active')}
      onDeny={() => decide('denied')}
      receiptHref={reviewLink(props.row)}
      receiptLabel="View property"
    >
      <PropertyJobCard job={job} review />
    </ReviewDecisionCard>
  )
}
