import { seenHash } from '#model/base/as-seen.ts'
import { attempt } from '#model/base/refusal.ts'
import { inIdOrder } from '#model/checks/in-id-order.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { DowntimeQuote } from '#model/records/finance/downtime-quote.ts'
import type { Journey } from '#model/records/party/journey.ts'
import { mainGroupId } from '#model/records/party/party-group.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { dayTerms } from '#model/rules/finance/day-terms.ts'
import { pendingJourneyDowntime } from '#model/rules/finance/pending-downtime.ts'
import { planDowntime } from '#model/rules/finance/plan-downtime.ts'
import { groupBadge } from '#model/rules/party/group-badge.ts'
import { groupPlaceLabel } from '#model/rules/party/group-summaries.ts'
import { groupPlace, isPartySplit } from '#model/rules/party/party-groups.ts'
import { locationsOverlap } from '#model/rules/party/reach.ts'
import { journeyDaysLeft, journeyDeciMiles } from '#model/rules/travel/journey-progress.ts'
import { journeyPlaceName } from '#model/rules/travel/journeys.ts'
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

/** Says where the travellers are if they have left the place meanwhile that the journey is to begin at. */
export function strayedText(table: CampaignTable, { status, groupId, originLocationId }: Journey): string | undefined {
  const origin = journeyPlaceName(table, originLocationId)
  const { locationId, position } = groupPlace(table, groupId)
  const isKnown = locationId !== null || position !== undefined
  const isThere = locationsOverlap(readMarket(table.journal.market), locationId, originLocationId ?? null)
  if (!origin || !isKnown || isThere || !['proposed', 'planned'].includes(status)) return undefined
  const who = isPartySplit(table) ? groupBadge(table, groupId).name : 'the party'
  return `This route begins at ${origin}, but ${who} is elsewhere now: ${groupPlaceLabel(table, groupId ?? mainGroupId)}.`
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
