import { type CSSProperties, Suspense, useContext, useState } from 'react'
import { reviewTypeLabel } from '#model/rules/review/review-request.ts'
import { InHandContext, type ReviewCardProps, ReviewCardContext, type ReviewDecision } from './review-cards.ts'
import { ReviewDecisionCard } from './review-decision-card.tsx'
import { columnsFor } from '#ui/money/worth.tsx'
import type { ReviewRow } from './use-review-rows.ts'

interface ReviewListProps extends Pick<ReviewCardProps, 'table' | 'savedReasons'> {
  rows: readonly ReviewRow[]
  mark: (key: string, decision: ReviewDecision) => void
}

/** Requests to decide, one below the other; the one in hand stands out. */
export function ReviewList({ table, rows, mark, savedReasons }: ReviewListProps) {
  const Card = useContext(ReviewCardContext) ?? PlainReviewCard
  const [focused, setFocused] = useState<string>()
  // These appear together: one after the other, they would move what is being pressed.
  const [atFirst] = useState(() => new Set(rows.map(({ key }) => key)))
  const open = rows.filter(({ decided }) => !decided)
  const inHand = open.find(({ key }) => key === focused) ?? open[0]
  // Ten times as much leaves room for the sign.
  const greatest = Math.max(10_000, ...open.flatMap(({ item }) => [item.copper ?? 0, Math.abs(item.balanceAfter ?? 0)]))
  // What stands below stays where it is.
  const room = { '--rows': rows.length } as CSSProperties
  const loading = (
    <p role="status" className="review-loading" style={room}>
      Loading…
    </p>
  )
  return (
    <InHandContext value={inHand?.key}>
      <div className="review-queue" data-review-queue style={columnsFor(10 * greatest)}>
        <Suspense fallback={loading}>
          {rows.map(({ key, item, decided }) => {
            const card = (
              <Card
                table={table}
                row={item}
                decided={decided}
                onDecided={(decision) => mark(key, decision)}
                savedReasons={savedReasons}
              />
            )
            return (
              <div key={key} className="contents" onFocus={() => setFocused(key)}>
                {atFirst.has(key) ? card : <Suspense fallback={<p role="status">Loading…</p>}>{card}</Suspense>}
              </div>
            )
          })}
        </Suspense>
      </div>
    </InHandContext>
  )
}

/** Where the application hands down no cards: it tells of a request, and leads there. */
function PlainReviewCard({ row, ...rest }: ReviewCardProps) {
  return (
    <ReviewDecisionCard
      {...rest}
      row={row}
      label={reviewTypeLabel(row.type).replace(/s$/, '')}
      receiptLabel="View receipt"
    />
  )
}
