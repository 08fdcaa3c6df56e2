import { useMemo, useState } from 'react'
import { canonicalHash } from '#model/base/canonical-hash.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { attempt } from '#model/base/refusal.ts'
import { countOf } from '#model/base/text.ts'
import { inIdOrder } from '#model/checks/in-id-order.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { DowntimeQuote } from '#model/records/finance/downtime-quote.ts'
import type { JourneyNotice } from '#model/records/party/journey-quote.ts'
import type { Journey } from '#model/records/party/journey.ts'
import { pendingDowntime } from '#model/rules/finance/pending-downtime.ts'
import { planDowntime } from '#model/rules/finance/plan-downtime.ts'
import { formatMiles } from '#model/rules/maps/measure.ts'
import { journeyDaysLeft, journeyDeciMiles } from '#model/rules/travel/journey-progress.ts'
import { journeysOf } from '#model/rules/travel/journeys.ts'
import { freezeJourneyForReview } from '#model/rules/travel/review-journey.ts'
import { randomId } from '#contract/cryptography.ts'
import { useLedgerActions, useLedgerValue } from '#ledger/use-ledger.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import type { ReviewCardProps } from '#shell/review/review-cards.ts'
import { ReviewDecisionCard } from '#shell/review/review-decision-card.tsx'
import { Badge } from '#ui/controls/badge.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { journeyDowntimePlan, saveJourney } from './journey-changes.ts'
import { daysText, journeyLink, journeyTitle, paceLabel } from './journey-words.ts'
import './travel.css'

/** A journey that waits for the DM, in every list of requests. */
export function JourneyReviewCard(props: ReviewCardProps) {
  const table = useLedgerValue((campaign) => campaign)
  const journey = table && findById(journeysOf(table), props.row.id)
  return journey ? <Card {...props} table={table} journey={journey} /> : null
}

interface Preview {
  days: number
  length: number
  quote: DowntimeQuote
}

/** What approving all of its days now would do, or why it can't be. */
function previewOf(table: CampaignTable, journeyId: string): Preview | string {
  return attempt(() => {
    const ordered = inIdOrder(table)
    const reviewed = freezeJourneyForReview(ordered, journeyId)
    const days = journeyDaysLeft(reviewed)
    return { days, length: journeyDeciMiles(reviewed), quote: planDowntime(ordered, days, [journeyId]).quote }
  })
}

function Card({ table, journey, ...props }: ReviewCardProps & { table: CampaignTable; journey: Journey }) {
  const { command, commandBatch } = useLedgerActions()
  const [showToPlayer, setShowToPlayer] = useState(true)
  // Pressed again after a failure, the same steps count once.
  const [batchId] = useState(randomId)
  const preview = useMemo(() => previewOf(table, journey.id), [table, journey.id])
  const { days, length, quote } = typeof preview === 'string' ? {} : preview
  const lines = quote?.journey?.lines ?? []
  const notices = quote?.journey?.notices ?? []
  const count = (kind: JourneyNotice['kind']) => notices.filter((notice) => notice.kind === kind).length
  const [away, closures] = [count('left-behind'), count('schedule')]
  const pending = pendingDowntime(table)
  const isShort = lines.some(({ short }) => short)
  const { status, message, legs, costs, requestedBy } = journey
  const { fare } = costs
  const isDraft = requestedBy === 'dm'

  const approve = () => {
    const planId = `${batchId}-plan`
    const plan = {
      ...journeyDowntimePlan(table, journey, days ?? 1),
      id: planId,
      expectedQuoteHash: canonicalHash(quote),
    }
    return commandBatch(batchId, [
      plan,
      { id: `${batchId}-apply`, kind: 'downtime-apply', downtimeId: planId, endSession: false },
    ])
  }
  const blocked = typeof preview === 'string' ? preview : isShort ? 'A payer is short.' : undefined
  return (
    <ReviewDecisionCard
      {...props}
      label="Journey"
      what={
        <>
          <strong>{journeyTitle(table, journey)}</strong>
          {days !== undefined && ` · ${daysText(days)}`}
        </>
      }
      approveLabel={`Approve & depart · ${days === undefined ? '? days' : daysText(days)}`}
      onApprove={approve}
      {...(blocked !== undefined && { approveBlocked: blocked })}
      {...(status === 'proposed' && {
        denyReason: 'optional' as const,
        denyReasonLabel: 'Reason (optional, shown to the player if you deny)',
        denyExtra: (
          <CheckboxRow label="Show the reason to the player" checked={showToPlayer} onChange={setShowToPlayer} />
        ),
        onDeny: (text: string) =>
          command(saveJourney(journey, { ...journey, status: 'denied', reason: { text, showToPlayer } })),
      })}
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
        <p className="journey-marks">
          {away > 0 && <Badge>{countOf(away, 'shop')} unavailable while away</Badge>}
          {closures > 0 && <Badge>{countOf(closures, 'schedule closure')}</Badge>}
          {pending && pending.quote.journey?.journeyId !== journey.id && <Badge>Replaces “{pending.name}”</Badge>}
          <AppLink href={journeyLink(journey)} className="link">
            Open full review
          </AppLink>
        </p>
      </div>
    </ReviewDecisionCard>
  )
}
