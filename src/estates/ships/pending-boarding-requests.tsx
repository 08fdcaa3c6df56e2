/*
 * Lists the boarding requests that still wait, for one ship or for all, in a form that depends on
 * the role. The DM's branch filters the general review queue and draws a review list, while the
 * players' branch reads the fleet's boarding records and prints plain lines. The parent reads the
 * table for both, so neither has to handle its absence.
 */
import { useMemo } from 'react'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import { decidedOutcome, waitingReviews } from '#model/rules/review/review-queue.ts'
import type { ReviewRequest } from '#model/rules/review/review-request.ts'
import { ReviewList } from '#shell/review/review-list.tsx'
import { useDenyReasons } from '#shell/review/use-deny-reasons.ts'
import { useReviewRows } from '#shell/review/use-review-rows.ts'

/** Who asked to go aboard or ashore: of one ship, else of all. The DM decides, players see that theirs wait. */
export function PendingBoardingRequests({ propertyId }: { propertyId?: string }) {
  const isDm = useSeat().role === 'dm'
  const table = useLedgerValue((whole) => whole)
  if (!table) return null
  return isDm ? <AskedToBoard table={table} propertyId={propertyId} /> : <OwnRequests {...{ table, propertyId }} />
}

interface RequestsProps {
  table: CampaignTable
  propertyId: string | undefined
}

/**
 * Kept outside the component, so that it is the same function on each render.
 */
const keyOf = ({ key }: ReviewRequest) => key

function AskedToBoard({ table, propertyId }: RequestsProps) {
  const queue = waitingReviews(table)
  // Gives the same array again while queue and ship are unchanged.
  const waiting = useMemo(
    () => queue.filter((one) => one.kind === 'boarding' && (!propertyId || one.propertyId === propertyId)),
    [queue, propertyId],
  )
  const { rows, mark } = useReviewRows(waiting, keyOf, (row) => decidedOutcome(table, row))
  const savedReasons = useDenyReasons()
  // Goes by the rows from useReviewRows, not by the waiting requests they were made from.
  return rows.length > 0 && <ReviewList rows={rows} mark={mark} savedReasons={savedReasons} />
}

function OwnRequests({ table, propertyId }: RequestsProps) {
  const { purses, holdings, journal } = table
  // Without a propertyId, pending requests for all ships pass. A missing purse or ship gets a
  // general name, so the request still shows.
  return readFleet(journal.fleet)
    .boarding.filter((one) => one.status === 'pending' && (!propertyId || one.propertyId === propertyId))
    .map(({ id, purseId, action, propertyId: shipId }) => (
      <p key={id}>
        {findById(purses, purseId)?.name ?? 'Shared character'}: {action} {findById(holdings, shipId)?.name ?? 'a ship'}{' '}
        · awaiting review
      </p>
    ))
}
