/*
 * Puts the question of an arrival into the review list, with the same terms and commands that
 * useArrival gives the dialog; approving either moves the travellers in or stops the journey.
 */
import { findById } from '#model/base/index-of-id.ts'
import type { Journey } from '#model/records/party/journey.ts'
import { journeysOf } from '#model/rules/travel/journeys.ts'
import type { ReviewCardProps } from '#shell/review/review-cards.ts'
import { ReviewDecisionCard } from '#shell/review/review-decision-card.tsx'
import { useArrival } from './arrival.tsx'
import './travel.css'

/** Travellers who wait at the end of their way, in every list of requests. */
export function ArrivalReviewCard(props: ReviewCardProps) {
  // The row carries just an id. If the table no longer has that journey, nothing is rendered.
  const journey = findById(journeysOf(props.table), props.row.id)
  // The hook needs a journey, so it is called in a component that is mounted once there is one.
  return journey && <Card {...props} journey={journey} />
}

function Card({ table, journey, ...props }: ReviewCardProps & { journey: Journey }) {
  const { hasPlace, moveLabel, moveIn, stop, terms } = useArrival({ table, journey })
  return (
    <ReviewDecisionCard
      {...props}
      label="Arrival"
      approveLabel={hasPlace ? moveLabel : 'Stop the journey here'}
      endsAs="resolved"
      onApprove={hasPlace ? moveIn : stop}
      receiptLabel="Open Maps"
    >
      <div className="journey-request">{terms}</div>
    </ReviewDecisionCard>
  )
}
