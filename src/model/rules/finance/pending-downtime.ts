import type { Actor } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { parseDowntimeActivities } from '../../records/finance/downtime-activities.ts'
import type { DowntimeQuote, DowntimeQuoteLine } from '../../records/finance/downtime-quote.ts'
import type { DowntimeReceipt } from '../../records/finance/downtime-receipt.ts'
import type { JourneyQuote } from '../../records/party/journey-quote.ts'
import { isExchangeTreasury } from '../party/party-funds.ts'

type Campaign = Pick<CampaignTable, 'journal'>

/** The campaign days that are prepared, and that the DM hasn't applied or cancelled yet. */
export function pendingDowntime({ journal }: Campaign): DowntimeReceipt | undefined {
  return journal.finance?.downtime.find((receipt) => receipt.status === 'pending')
}

/** Whether there are any: they were quoted as things stand. */
export function hasPendingDowntime(table: Campaign): boolean {
  return pendingDowntime(table) !== undefined
}

/**
 * Whether nobody allocates hours because prepared days wait for the DM. Players don't see those days: their copy says it
 * in a word.
 */
export function isResting(table: CampaignTable, role: Actor['role']): boolean {
  const { resting } = parseDowntimeActivities(table.journal.downtimeActivities)
  return hasPendingDowntime(table) || (role === 'player' && resting === true)
}

/** What players read where prepared days are in the way: only the DM can decide on them. */
export const daysAwaitDm = "The DM has downtime waiting for approval. Try again after it's decided."

/** The stretches that some days take travellers along, the main one first. */
export function quotedJourneys({ journey, journeys = [] }: DowntimeQuote): JourneyQuote[] {
  return journey ? [journey, ...journeys] : []
}

/** Whether some days move money by an agreement, or make its debt grow. */
export const isSettled = ({ paid, unpaid, interest }: DowntimeQuoteLine) => paid + unpaid + interest > 0

export function settledLines({ lines }: DowntimeQuote): DowntimeQuoteLine[] {
  return lines.filter(isSettled)
}

/** What properties pay and receive over some days. An exchange's own money only changes sides. */
export function estateMovements(table: CampaignTable, { propertyOperations }: DowntimeQuote) {
  return propertyOperations?.movements.filter(({ purseId }) => !isExchangeTreasury(table, purseId)) ?? []
}

/** The prepared days if they are there for this journey. */
export function pendingJourneyDowntime(table: Campaign, journeyId: string): DowntimeReceipt | undefined {
  const pending = pendingDowntime(table)
  return pending?.quote.journey?.journeyId === journeyId ? pending : undefined
}

const preparedTimes =
  /pending (?:campaign )?downtime|campaign downtime preview|manual seasonal preview|reviews downtime|downtime waiting/

/** Whether a refusal says that prepared days or a prepared season are in the way. */
export function isHeldUpByTime(refusal: string): boolean {
  return preparedTimes.test(refusal)
}
