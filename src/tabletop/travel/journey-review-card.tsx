/*
 * Gives the DM a card on which a waiting journey can be approved or denied without opening the
 * full review. A preview worked out from the current table supplies the days, the length, the
 * costs and the notices, and the approval is built from that same preview. When the preview comes
 * back as text, there is nothing to approve, and the text becomes the reason the button is
 * blocked. Approval and denial each go out as one batch under an id that stays the same while the
 * card is mounted.
 */
import { useMemo, useState } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { JourneyNotice } from '#model/records/party/journey-quote.ts'
import type { Journey } from '#model/records/party/journey.ts'
import { pendingDowntime } from '#model/rules/finance/pending-downtime.ts'
import { formatMiles } from '#model/rules/maps/measure.ts'
import { groupBadge } from '#model/rules/party/group-badge.ts'
import { journeysOf } from '#model/rules/travel/journeys.ts'
import { randomId } from '#contract/cryptography.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import type { ReviewCardProps } from '#shell/review/review-cards.ts'
import { ReviewDecisionCard } from '#shell/review/review-decision-card.tsx'
import { Badge } from '#ui/controls/badge.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { approveJourney, previewJourney, refuseJourney, strayedText } from './journey-approval.ts'
import { journeyLink, journeyTitle, paceLabel } from './journey-words.ts'
import './travel.css'

/** A journey that waits for the DM, in every list of requests. */
export function JourneyReviewCard(props: ReviewCardProps) {
  // The row carries only an id, so the journey is looked up in the current table. If it is gone,
  // nothing is drawn; the hooks sit in Card so that they run only with a journey at hand.
  const journey = findById(journeysOf(props.table), props.row.id)
  return journey && <Card {...props} journey={journey} />
}

function Card({ table, journey, ...props }: ReviewCardProps & { journey: Journey }) {
  const { commandBatch } = useLedgerActions()
  const [showToPlayer, setShowToPlayer] = useState(true)
  // Pressed again after a failure, the same steps count once.
  const [batchId] = useState(randomId)
  // Separate from the approval's id, so a denial after a failed approval isn't taken for a repeat
  // of the same batch.
  const [denialId] = useState(randomId)
  // Worked out again only when the table or the journey id changes; typing a reason or ticking the
  // box leaves it alone.
  const preview = useMemo(() => previewJourney(table, journey.id), [table, journey.id])
  // A string is the explanation of why no preview could be made. It is kept out of ready, so days,
  // length and quote are undefined then and the lists below fall back to empty.
  const ready = typeof preview === 'string' ? undefined : preview
  const { days, length, quote } = ready ?? {}
  const lines = quote?.journey?.lines ?? []
  const notices = quote?.journey?.notices ?? []
  // Counts notices of one kind. With two 'left-behind' and one 'schedule' notice, away is 2 and
  // closures is 1.
  const count = (kind: JourneyNotice['kind']) => notices.filter((notice) => notice.kind === kind).length
  const [away, closures] = [count('left-behind'), count('schedule')]
  // Any downtime that already waits, not just one for a journey. The badge about replacing it
  // shows unless it belongs to this very journey; ordinary downtime has no journey in its quote
  // and so counts as another one.
  const pending = pendingDowntime(table)
  // One short payer is enough to block, even when the other lines are covered.
  const isShort = lines.some(({ short }) => short)
  const { status, message, legs, costs, requestedBy } = journey
  const { fare } = costs
  // The requester is either a purse id or the word 'dm', which marks a journey that the DM drew
  // up.
  const isDraft = requestedBy === 'dm'
  const strayed = strayedText(table, journey)
  // The days pass for everybody, but only this group travels on them.
  const waiting = journeysOf(table).filter((other) => other.status === 'active' && other.id !== journey.id)

  // A failed preview is named before a short payer, since without a preview there are no lines to
  // check. Undefined means that approval is open, and then the prop is left out altogether.
  const blocked = typeof preview === 'string' ? preview : isShort ? 'A payer is short.' : undefined
  return (
    <ReviewDecisionCard
      {...props}
      label="Journey"
      what={
        <>
          <strong>{journeyTitle(table, journey)}</strong>
          {days !== undefined && ` · ${countOf(days, 'day')}`}
        </>
      }
      approveLabel={`Approve & depart · ${days === undefined ? '? days' : countOf(days, 'day')}`}
      onApprove={() => commandBatch(batchId, ready ? approveJourney(table, journey, ready, batchId) : [])}
      {...(blocked !== undefined && { approveBlocked: blocked })}
      denyReason="optional"
      denyReasonLabel="Reason (optional, shown to the player if you deny)"
      denyExtra={
        <CheckboxRow label="Show the reason to the player" checked={showToPlayer} onChange={setShowToPlayer} />
      }
      onDeny={(text) => commandBatch(denialId, refuseJourney(table, journey, { text, showToPlayer }, denialId))}
      receiptHref={journeyLink(journey)}
      receiptLabel="Open route on map"
    >
      <div className="journey-request">
        <p className="small hint">
          {isDraft ? 'The DM (draft)' : 'Player request'} · {status === 'planned' ? 'reviewed' : 'new'} ·{' '}
          {paceLabel(journey)}
          {length !== undefined && ` · ${formatMiles(length)}`} · {countOf(legs.length, 'leg')} ·{' '}
          {costs.rations || costs.mounts ? 'with optional costs' : 'time only, no optional costs'}.
        </p>
        {fare && (
          <p>
            <Badge>Coach</Badge> Coach fare {formatCopper(fare.copper)} from{' '}
            {findById(table.purses, fare.payerId)?.name ?? "the booking's payer"}, once, on departure. Deny moves
            nothing; the booking shows your reason.
          </p>
        )}
        {message && <p>“{message}”</p>}
        {strayed && <p className="loss">{strayed}</p>}
        <p className="journey-marks">
          {away > 0 && <Badge>{countOf(away, 'shop')} unavailable while away</Badge>}
          {waiting.map(({ id, groupId }) => (
            <Badge key={id}>{groupBadge(table, groupId).name} stays put meanwhile</Badge>
          ))}
          {closures > 0 && <Badge>{countOf(closures, 'schedule closure')}</Badge>}
          {pending && pending.quote.journey?.journeyId !== journey.id && <Badge>Replaces “{pending.name}”</Badge>}
          <TextLink href={journeyLink(journey)}>Open full review</TextLink>
        </p>
      </div>
    </ReviewDecisionCard>
  )
}
