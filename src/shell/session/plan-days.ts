import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { DowntimeReceipt } from '#model/records/finance/downtime-receipt.ts'
import { pendingDowntime, quotedJourneys } from '#model/rules/finance/pending-downtime.ts'
import { journeysOf } from '#model/rules/travel/journeys.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'

/** What the DM chose of some days to come. */
interface Days extends Pick<DowntimeReceipt, 'name' | 'days'> {
  /** Whether a new market season comes with them. */
  advanceSeason: boolean
}

/** Works days out in place of those that wait. Whoever is on the road goes on, and who was to set out then still does. */
export function planDays(table: CampaignTable, days: Days): DeviceCommand {
  const pending = pendingDowntime(table)
  const planned = pending ? quotedJourneys(pending.quote).map((journey) => journey.journeyId) : []
  const underWay = journeysOf(table).flatMap(({ id, status }) => (status === 'active' ? id : []))
  const [journeyId, ...journeyIds] = new Set([...planned, ...underWay])
  return { kind: 'downtime-plan', ...days, ...(journeyId !== undefined && { journeyId, journeyIds }) }
}

/** Works out anew what waits, as things stand by now. */
export function planAgain(table: CampaignTable, { name, days, quote }: DowntimeReceipt): DeviceCommand {
  return planDays(table, { name, days, advanceSeason: quote.tradeSeason !== undefined })
}
