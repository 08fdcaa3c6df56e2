/*
 * Draws the parts of a request's card that depend on its state: the money while it is open, and a
 * single line once it is decided. Neither keeps state; the request and the decision come in as
 * props from the card.
 */
import { Check, CircleAlert, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { formatCopper } from '#model/base/money/money-text.ts'
import { reviewLink } from '#model/rules/review/review-queue.ts'
import type { ReviewRequest } from '#model/rules/review/review-request.ts'
import { Worth } from '#ui/money/worth.tsx'
import { TextLink } from '../links/text-link.tsx'
import { type ReviewDecision, reviewOutcomeLabels } from './review-cards.ts'

/** What moves, over what would be left. */
export function RequestMoney({ row: { copper, direction, balanceAfter } }: { row: ReviewRequest }) {
  // Only undefined counts as nothing to show: an amount or a balance of 0 still gets its line.
  if (copper === undefined && balanceAfter === undefined) return null
  // A balance of exactly 0 is covered; -1 is already short.
  const isShort = balanceAfter !== undefined && balanceAfter < 0
  return (
    <div className="review-money">
      {copper !== undefined && (
        <p>
          <Worth
            copper={copper}
            ruled
            sign={direction && (direction === 'in' ? '+' : '\u2212')}
            className={direction === 'in' ? 'gain' : undefined}
          />
        </p>
      )}
      {balanceAfter !== undefined && (
        <p className={isShort ? 'is-short' : undefined}>
          <span className="small hint">Balance after </span>
          <Worth copper={balanceAfter} ruled />
          {isShort && (
            <span className="review-short">
              <CircleAlert className="ico" aria-hidden />
              <span className="sep"> · </span>short
            </span>
          )}
        </p>
      )}
    </div>
  )
}

interface DecidedLineProps {
  row: ReviewRequest
  label: string
  what: ReactNode
  decided: ReviewDecision
  receiptLabel?: string | undefined
  receiptHref?: string | undefined
}

/** What is left of a request once it is decided. */
export function DecidedLine(props: DecidedLineProps) {
  // Without an address of its own, a receipt leads to the request's own link; it is drawn only if
  // it has a label too.
  const { row, label, what, decided, receiptLabel, receiptHref = reviewLink(row) } = props
  const { outcome, status, isTold } = decided
  const Sign = outcome === 'denied' || outcome === 'cancelled' ? X : Check
  // The key changes with isTold, so the paragraph is mounted anew when its role changes. A card
  // passes true while it is still recording; if the answer then turns out untold, a fresh status
  // element appears for screen readers to announce.
  return (
    <>
      <p key={String(isTold)} role={isTold ? undefined : 'status'}>
        <Sign className="ico" aria-hidden />
        <span>
          <strong>
            {reviewOutcomeLabels[outcome]}
            {status === 'pending' && ' · waiting to send'}
          </strong>{' '}
          <span className="hint">
            {label} · {row.who} · {what}
            {row.copper ? ` · ${formatCopper(row.copper)}` : ''}
          </span>
        </span>
      </p>
      {receiptLabel && receiptHref && <TextLink href={receiptHref}>{receiptLabel}</TextLink>}
    </>
  )
}
