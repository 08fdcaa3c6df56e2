/*
 * Picks the card that draws a row waiting for review, by the row's kind. The table maps each kind
 * to a lazily loaded component, so a card's code is asked for only when such a row is drawn.
 * `ReviewCard` hands its own props on unchanged, which means every card has to accept the same
 * ones.
 */
import { createElement } from 'react'
import type { ReviewCardProps, ReviewCards } from '#shell/review/review-cards.ts'
import { lazyPart } from '#ui/lazy-part.tsx'

/**
 * Payment and loan cards live in the same module, so both entries load it through here.
 */
const decisionCards = () => import('#encounters/journal/decision-cards.tsx')

/**
 * The components are made once, when the module loads. Made during a render, each would be a new
 * type to React, which would mount the card again and lose its state. Several kinds may share a
 * module and differ only in the export they take: `delivery` and `order` do.
 */
const reviewCards: ReviewCards = {
  payment: lazyPart(async () => (await decisionCards()).PaymentDecisionCard),
  pool: lazyPart(async () => (await import('#treasure/resolution/pool-review-card.tsx')).PoolReviewCard),
  loan: lazyPart(async () => (await decisionCards()).LoanDecisionCard),
  imports: lazyPart(async () => (await import('#desk/review/imports/character-import-review.tsx')).CharacterImportCard),
  service: lazyPart(async () => (await import('#world/services/service-request-review.tsx')).ServiceReviewCard),
  'held-letter': lazyPart(async () => (await import('#world/services/commission-card.tsx')).HeldLetterReview),
  training: lazyPart(async () => (await import('#world/training/training-review-entry.tsx')).TrainingReviewEntry),
  journey: lazyPart(async () => (await import('#tabletop/travel/journey-review-card.tsx')).JourneyReviewCard),
  arrival: lazyPart(async () => (await import('#tabletop/travel/arrival-review-card.tsx')).ArrivalReviewCard),
  days: lazyPart(async () => (await import('#trade/desk/prepared-reviews.tsx')).PreparedDaysReview),
  season: lazyPart(async () => (await import('#trade/desk/prepared-reviews.tsx')).PreparedSeasonReview),
  schedule: lazyPart(async () => (await import('#trade/desk/prepared-reviews.tsx')).PausedScheduleReview),
  group: lazyPart(async () => (await import('#party/groups/group-move-review.tsx')).GroupMoveReview),
  move: lazyPart(async () => (await import('#tabletop/requests/move-review.tsx')).MoveReview),
  zone: lazyPart(async () => (await import('#party/groups/party-split-review.tsx')).PartySplitReview),
  hire: lazyPart(async () => (await import('#estates/review/hire-review.tsx')).HireReview),
  job: lazyPart(async () => (await import('#estates/review/work-review.tsx')).WorkReview),
  withdrawal: lazyPart(async () => (await import('#estates/review/withdrawal-review.tsx')).WithdrawalReview),
  delivery: lazyPart(async () => (await import('#estates/review/held-up-reviews.tsx')).DeliveryReview),
  order: lazyPart(async () => (await import('#estates/review/held-up-reviews.tsx')).OrderReview),
  letter: lazyPart(async () => (await import('#estates/review/held-up-reviews.tsx')).LetterReview),
  'held-work': lazyPart(async () => (await import('#estates/review/held-up-reviews.tsx')).HeldWorkReview),
  'held-voyage': lazyPart(async () => (await import('#estates/review/voyage-review.tsx')).HeldVoyageReview),
  dues: lazyPart(async () => (await import('#estates/review/held-up-reviews.tsx')).DuesReview),
  setup: lazyPart(async () => (await import('#estates/review/held-up-reviews.tsx')).SetupReview),
  boarding: lazyPart(async () => (await import('#estates/review/boarding-review.tsx')).BoardingReview),
  voyage: lazyPart(async () => (await import('#estates/review/voyage-review.tsx')).VoyageReview),
  barter: lazyPart(async () => (await import('#world/desk/barter-review.tsx')).BarterReview),
  trade: lazyPart(async () => (await import('#trade/barter/trade-review.tsx')).TradeReview),
  message: lazyPart(async () => (await import('#world/people/message-review.tsx')).MessageReview),
  favor: lazyPart(async () => (await import('#world/factions/favors/favor-review.tsx')).FavorReview),
}

export function ReviewCard(props: ReviewCardProps) {
  // The component is looked up at run time: a row of the kind `loan` draws `LoanDecisionCard`. A
  // kind without an entry would give undefined here, which React refuses to render, so a new kind
  // needs its entry in the table first.
  return createElement(reviewCards[props.row.kind], props)
}
