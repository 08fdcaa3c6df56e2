import { useTable } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { ReviewKind } from '#model/rules/review/review-request.ts'
import { ReviewList } from '#shell/review/review-list.tsx'
import { useReviews } from '#shell/review/use-reviews.ts'

interface AskedAtPropertyProps {
  kind: ReviewKind
  propertyId: string
}

/** What the DM still has to answer at one property, as every list of requests shows it. */
export function AskedAtProperty(props: AskedAtPropertyProps) {
  const table = useTable()
  return table && <Asked {...props} table={table} />
}

function Asked({ kind, propertyId, table }: AskedAtPropertyProps & { table: CampaignTable }) {
  const reviews = useReviews(table, (request) => request.kind === kind && request.propertyId === propertyId)
  return reviews.rows.length > 0 && <ReviewList {...reviews} />
}
