import type { CampaignTable } from '#model/records/campaign-table.ts'
import { decidedOutcome, waitingReviews } from '#model/rules/review/review-queue.ts'
import type { ReviewRequest } from '#model/rules/review/review-request.ts'
import { useDenyReasons } from './use-deny-reasons.ts'
import { useReviewRows } from './use-review-rows.ts'

/** Those requests of a campaign that a screen is about, with all that a `ReviewList` takes. */
export function useReviews(table: CampaignTable, isShown: (request: ReviewRequest) => boolean) {
  const { rows, mark } = useReviewRows(waitingReviews(table), (request) => decidedOutcome(table, request))
  const savedReasons = useDenyReasons()
  return { table, rows: rows.filter(({ item }) => isShown(item)), mark, savedReasons }
}
