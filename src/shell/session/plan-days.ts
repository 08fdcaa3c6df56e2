import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { DowntimeReceipt } from '#model/records/finance/downtime-receipt.ts'
import { readTradeEconomy } from '#model/records/trade/trade-economy.ts'
import { quotedJourneys } from '#model/rules/finance/pending-downtime.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'

interface Days extends Pick<DowntimeReceipt, 'name' | 'days'> {
  /** Whether a new market season comes with them. */
  advanceSeason: boolean
}

/** Works days out in place of those that wait: who was to travel on them still does. */
export function planDays(days: Days, pending: DowntimeReceipt | undefined): DeviceCommand {
  const [journeyId, ...journeyIds] = pending ? quotedJourneys(pending.quote).map((journey) => journey.journeyId) : []
  return { kind: 'downtime-plan', ...days, ...(journeyId !== undefined && { journeyId, journeyIds }) }
}

/** Works out anew what waits, as things stand by now. */
export function planAgain(pending: DowntimeReceipt): DeviceCommand {
  const { name, days, quote } = pending
  return planDays({ name, days, advanceSeason: quote.tradeSeason !== undefined }, pending)
}

/** Whether the campaign's prices turn with its seasons. */
export function hasTradeSeasons({ journal }: CampaignTable): boolean {
  return readTradeEconomy(journal.tradeEconomy).settings.enabled
}
