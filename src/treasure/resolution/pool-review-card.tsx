import { waitingReviews } from '#model/rules/review/review-queue.ts'
import type { ReviewCardProps } from '#shell/review/review-cards.ts'
import { ReviewDecisionCard } from '#shell/review/review-decision-card.tsx'
import { LootResolutionPanel } from './loot-resolution-panel.tsx'

/** The pool's claims among all that waits for the DM; its receipt stays when they are resolved. */
export function PoolReviewCard({ decided, ...props }: ReviewCardProps) {
  return (
    <ReviewDecisionCard {...props} decided={decided && { ...decided, isTold: true }} label="Pool" keepBody>
      <LootResolutionPanel isFolded={waitingReviews(props.table).length > 1} />
    </ReviewDecisionCard>
  )
}
