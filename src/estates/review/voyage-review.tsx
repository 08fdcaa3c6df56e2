import { useLedgerActions, useLedgerValue } from '#ledger/use-ledger.ts'
import { derivedId } from '#model/base/derived-id.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import { reviewLink } from '#model/rules/review/review-queue.ts'
import type { ReviewCardProps } from '#shell/review/review-cards.ts'
import { ReviewDecisionCard } from '#shell/review/review-decision-card.tsx'
import { voyageDays } from '../ships/voyages/voyage-days.ts'

/** A voyage that a player proposed, in every list of requests. The ship departs with the DM's yes. */
export function VoyageReview({ row: { copper: _, ...row }, ...props }: ReviewCardProps) {
  const { command } = useLedgerActions()
  const voyage = useLedgerValue(({ journal }) => findById(readFleet(journal.fleet).voyages, row.id))
  if (!voyage) return null
  const { id, durationMinutes, budgetCopper, routeNotes } = voyage
  const decide = (status: 'active' | 'denied') =>
    command({
      kind: 'ship-voyage',
      id: derivedId(id, `-${status}`),
      before: voyage,
      voyage: { ...voyage, status },
    })
  return (
    <ReviewDecisionCard
      {...props}
      row={row}
      label="Ships"
      what={`${row.what.replace(/^Voyage/, 'Proposed voyage')} · ${voyageDays(durationMinutes)} days`}
      approveLabel="Approve voyage"
      denyLabel="Deny voyage"
      onApprove={() => decide('active')}
      onDeny={() => decide('denied')}
      receiptHref={reviewLink(row)}
      receiptLabel="View ship"
    >
      <p>Budget {formatCopper(budgetCopper)}.</p>
      {routeNotes && <p className="say">{routeNotes}</p>}
    </ReviewDecisionCard>
  )
}
