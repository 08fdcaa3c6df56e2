/*
 * Shows one boarding request as a card to approve or deny. The row only supplies an id; the
 * request itself is looked up in the table's fleet, and the answer goes out as a ledger command.
 */
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { answerTo } from '#model/base/derived-id.ts'
import { findById } from '#model/base/index-of-id.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import type { ReviewCardProps } from '#shell/review/review-cards.ts'
import { ReviewDecisionCard } from '#shell/review/review-decision-card.tsx'
import { Whereabouts } from '../ships/whereabouts.tsx'

/** Somebody who wants aboard a ship or ashore, in every list of requests. */
export function BoardingReview(props: ReviewCardProps) {
  const { command } = useLedgerActions()
  const { table, row } = props
  const request = findById(readFleet(table.journal.fleet).boarding, row.id)
  // The row can't be answered without its request, so no card is shown if the fleet doesn't hold
  // it.
  if (!request) return null
  const { id, purseId, action, propertyId } = request
  const ship = findById(table.holdings, propertyId)
  // Both buttons end here. The request as shown travels along as `before`, next to the decision.
  const decide = (approve: boolean) =>
    command(answerTo(id, { kind: 'ship-board-review', requestId: id, before: request, approve }))
  return (
    <ReviewDecisionCard
      {...props}
      label="Ships"
      approveLabel={`Approve ${action}`}
      denyLabel={`Deny ${action}`}
      onApprove={() => decide(true)}
      onDeny={() => decide(false)}
      receiptLabel="View ship"
    >
      {ship && <Whereabouts holding={ship} name={row.who} purseId={purseId} />}
    </ReviewDecisionCard>
  )
}
