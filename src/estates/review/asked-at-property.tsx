import { useMemo } from 'react'
import { useTable } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { decidedOutcome, waitingReviews } from '#model/rules/review/review-queue.ts'
import type { ReviewKind, ReviewRequest } from '#model/rules/review/review-request.ts'
import { ReviewList } from '#shell/review/review-list.tsx'
import { useDenyReasons } from '#shell/review/use-deny-reasons.ts'
import { useReviewRows } from '#shell/review/use-review-rows.ts'

interface AskedAtPropertyProps {
  kind: ReviewKind
  propertyId: string
}

/** What the DM still has to answer at one property, as every list of requests shows it. */
export function AskedAtProperty(props: AskedAtPropertyProps) {
  const table = useTable()
  return table && <Asked {...props} table={table} />
}

const keyOf = ({ key }: ReviewRequest) => key

function Asked({ kind, propertyId, table }: AskedAtPropertyProps & { table: CampaignTable }) {
  const waiting = useMemo(
    () => waitingReviews(table).filter((request) => request.kind === kind && request.propertyId === propertyId),
    [table, kind, propertyId],
  )
  const { rows, mark } = useReviewRows(waiting, keyOf, (row) => decidedOutcome(table, row))
  const savedReasons = useDenyReasons()
  return rows.length > 0 && <ReviewList rows={rows} mark={mark} savedReasons={savedReasons} />
}
