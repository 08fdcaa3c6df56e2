import { createElement, lazy } from 'react'
import type { ReviewCardProps, ReviewCards } from '#shell/review/review-cards.ts'
import { PlainReviewCard } from '#shell/review/review-list.tsx'

const decisionCards = () => import('#encounters/journal/decision-cards.tsx')

/** The cards on which the DM decides requests, by kind; a feature adds its own. */
const reviewCards: ReviewCards = {
  payment: lazy(async () => ({ default: (await decisionCards()).PaymentDecisionCard })),
  pool: lazy(async () => ({ default: (await import('#treasure/resolution/pool-review-card.tsx')).PoolReviewCard })),
  loan: lazy(async () => ({ default: (await decisionCards()).LoanDecisionCard })),
  imports: lazy(async () => ({
    default: (await import('#desk/review/imports/character-import-review.tsx')).CharacterImportCard,
  })),
  service: lazy(async () => ({
    default: (await import('#world/services/service-request-review.tsx')).ServiceReviewCard,
  })),
  training: lazy(async () => ({
    default: (await import('#world/training/training-review-entry.tsx')).TrainingReviewEntry,
  })),
  journey: lazy(async () => ({
    default: (await import('#tabletop/travel/journey-review-card.tsx')).JourneyReviewCard,
  })),
  arrival: lazy(async () => ({
    default: (await import('#tabletop/travel/arrival-review-card.tsx')).ArrivalReviewCard,
  })),
  days: lazy(async () => ({ default: (await import('#trade/desk/prepared-reviews.tsx')).PreparedDaysReview })),
  season: lazy(async () => ({ default: (await import('#trade/desk/prepared-reviews.tsx')).PreparedSeasonReview })),
  schedule: lazy(async () => ({ default: (await import('#trade/desk/prepared-reviews.tsx')).PausedScheduleReview })),
  group: lazy(async () => ({ default: (await import('#party/groups/group-move-review.tsx')).GroupMoveReview })),
  move: lazy(async () => ({ default: (await import('#tabletop/requests/move-review.tsx')).MoveReview })),
  zone: lazy(async () => ({ default: (await import('#party/groups/party-split-review.tsx')).PartySplitReview })),
  hire: lazy(async () => ({ default: (await import('#estates/review/hire-review.tsx')).HireReview })),
  job: lazy(async () => ({ default: (await import('#estates/review/work-review.tsx')).WorkReview })),
  withdrawal: lazy(async () => ({
    default: (await import('#estates/review/withdrawal-review.tsx')).WithdrawalReview,
  })),
  delivery: lazy(async () => ({ default: (await import('#estates/review/held-up-reviews.tsx')).DeliveryReview })),
  order: lazy(async () => ({ default: (await import('#estates/review/held-up-reviews.tsx')).OrderReview })),
  letter: lazy(async () => ({ default: (await import('#estates/review/held-up-reviews.tsx')).LetterReview })),
  'held-work': lazy(async () => ({ default: (await import('#estates/review/held-up-reviews.tsx')).HeldWorkReview })),
  'held-voyage': lazy(async () => ({
    default: (await import('#estates/review/voyage-review.tsx')).HeldVoyageReview,
  })),
  dues: lazy(async () => ({ default: (await import('#estates/review/held-up-reviews.tsx')).DuesReview })),
  setup: lazy(async () => ({ default: (await import('#estates/review/held-up-reviews.tsx')).SetupReview })),
  boarding: lazy(async () => ({ default: (await import('#estates/review/boarding-review.tsx')).BoardingReview })),
  voyage: lazy(async () => ({ default: (await import('#estates/review/voyage-review.tsx')).VoyageReview })),
  barter: lazy(async () => ({ default: (await import('#world/desk/barter-review.tsx')).BarterReview })),
  trade: lazy(async () => ({ default: (await import('#trade/barter/trade-review.tsx')).TradeReview })),
  message: lazy(async () => ({ default: (await import('#world/people/message-review.tsx')).MessageReview })),
  favor: lazy(async () => ({ default: (await import('#world/factions/favors/favor-review.tsx')).FavorReview })),
}

export function ReviewCard(props: ReviewCardProps) {
  return createElement(reviewCards[props.row.kind] ?? PlainReviewCard, props)
}
