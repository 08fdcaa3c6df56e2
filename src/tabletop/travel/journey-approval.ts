import { seenHash } from '#model/base/as-seen.ts'
import { attempt } from '#model/base/refusal.ts'
import { inIdOrder } from '#model/checks/in-id-order.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { DowntimeQuote } from '#model/records/finance/downtime-quote.ts'
import type { Journey } from '#model/records/party/journey.ts'
import { dayTerms } from '#model/rules/finance/day-terms.ts'
import { pendingJourneyDowntime } from '#model/rules/finance/pending-downtime.ts'
import { planDowntime } from '#model/rules/finance/plan-downtime.ts'
import { journeyDaysLeft, journeyDeciMiles } from '#model/rules/travel/journey-progress.ts'
import { freezeJourneyForReview } from '#model/rules/travel/review-journey.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { journeyDowntimePlan, saveJourney } from './journey-changes.ts'

interface JourneyPreview {
  days: number
  /** In tenths of a mile. */
  length: number
  quote: DowntimeQuote
}

/** What approving all days of a journey now would do, or why it can't be. */
export function previewJourney(table: CampaignTable, journeyId: string): JourneyPreview | string {
  return attempt(() => {
    // As the engine has it: another order would be another quote.
    const ordered = inIdOrder(table)
    const reviewed = freezeJourneyForReview(ordered, journeyId)
    const days = journeyDaysLeft(reviewed)
    return { days, length: journeyDeciMiles(reviewed), quote: planDowntime(ordered, days, [journeyId]).quote }
  })
}

/** Says no, and lets go of the days that were prepared. */
export function refuseJourney(
  table: CampaignTable,
  journey: Journey,
  reason: Journey['reason'],
  batchId: string,
): DeviceCommand[] {
  const pending = pendingJourneyDowntime(table, journey.id)
  const status = journey.status === 'planned' ? 'cancelled' : 'denied'
  return [
    ...(pending ? [{ id: `${batchId}-days`, kind: 'downtime-cancel' as const, downtimeId: pending.id }] : []),
    { ...saveJourney(journey, { ...journey, status, reason }), id: `${batchId}-no` },
  ]
}

/** Prepares those days and lets them pass, if that still does what the DM saw. */
export function approveJourney(
  table: CampaignTable,
  journey: Journey,
  { days, quote }: JourneyPreview,
  batchId: string,
): DeviceCommand[] {
  const planId = `${batchId}-plan`
  return [
    { ...journeyDowntimePlan(table, journey, days), id: planId, expectedQuoteHash: seenHash(dayTerms(quote)) },
    { id: `${batchId}-apply`, kind: 'downtime-apply', downtimeId: planId, endSession: false },
  ]
}
