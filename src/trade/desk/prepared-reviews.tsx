/*
 * Supplies review cards for prepared downtime, a prepared trade season and a paused schedule. The
 * first two go through PreparedCard, which turns a denial into the cancel command it was given.
 * The schedule card instead acts on approval, by sending the rule with active set to false. Each
 * card finds its subject by the id of the review row.
 */
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { findById } from '#model/base/index-of-id.ts'
import { ruleTermsOf } from '#model/records/finance/finance-rule.ts'
import { pendingDowntime, quotedJourneys } from '#model/rules/finance/pending-downtime.ts'
import { reviewLink } from '#model/rules/review/review-queue.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import type { ReviewCardProps } from '#shell/review/review-cards.ts'
import { ReviewDecisionCard } from '#shell/review/review-decision-card.tsx'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { journeyLink } from '#tabletop/travel/journey-words.ts'

/** Days that were put aside, on the downtime desk or from a journey under way. */
export function PreparedDaysReview(props: ReviewCardProps) {
  const { table, row } = props
  const { id: downtimeId } = row
  const receipt = pendingDowntime(table)
  // The pending receipt is used only if it is the one this row is about. Otherwise the list is
  // empty and own is undefined. Of several quoted journeys, the first gives the link.
  const [own] = receipt?.id === downtimeId ? quotedJourneys(receipt.quote) : []
  const journey = findById(table.journal.world?.journeys ?? [], own?.journeyId ?? '')
  return (
    <PreparedCard {...props} cancel={{ kind: 'downtime-cancel', downtimeId }} href={journey && journeyLink(journey)}>
      Until you decide, nobody moves on, and services, properties, ships and loans stay as they are.
    </PreparedCard>
  )
}

export function PreparedSeasonReview(props: ReviewCardProps) {
  return (
    <PreparedCard {...props} cancel={{ kind: 'trade-season-cancel', previewId: props.row.id }}>
      Until you decide, no downtime can bring a new season.
    </PreparedCard>
  )
}

/** A schedule that lives on something which was sold: it goes on by itself once that is back. */
export function PausedScheduleReview(props: ReviewCardProps) {
  const { command } = useLedgerActions()
  const rule = findById(props.table.journal.finance?.rules ?? [], props.row.id)
  // Nothing is left to decide once the rule is gone. The return has to stay below
  // useLedgerActions, since hooks must run in the same order on each render.
  if (!rule) return null
  // Sent twice: as the base of the changed rule, where only active differs, and unchanged as
  // before.
  const before = ruleTermsOf(rule)
  return (
    <ReviewDecisionCard
      {...props}
      label="Schedule"
      approveLabel="Pause this schedule"
      onApprove={() => command({ kind: 'finance-rule', rule: { ...before, active: false }, before })}
      receiptLabel="Edit schedule"
    >
      <p className="small hint">
        Days pass without it. It goes on by itself once its source is back, or has{' '}
        <TextLink href={reviewLink(props.row) ?? ''}>another source</TextLink>.
      </p>
    </ReviewDecisionCard>
  )
}

interface PreparedCardProps extends ReviewCardProps {
  cancel: DeviceCommand
  /**
   * Where the card leads. Without it, PreparedCard uses the link of the review row.
   */
  href?: string | undefined
  children: string
}

/**
 * cancel, href and children are taken out first, so the spread passes on just the review props.
 * The values set after the spread win over props of the same name.
 */
function PreparedCard({ cancel, href, children, ...props }: PreparedCardProps) {
  const { command } = useLedgerActions()
  return (
    <ReviewDecisionCard
      {...props}
      label="Downtime"
      reviewHref={href ?? reviewLink(props.row) ?? ''}
      denyLabel="Cancel"
      endsAs="cancelled"
      onDeny={() => command(cancel)}
    >
      <p className="small hint">{children}</p>
    </ReviewDecisionCard>
  )
}
