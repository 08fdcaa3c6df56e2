import { attempt } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { DowntimeReceipt } from '#model/records/finance/downtime-receipt.ts'
import type { Journey } from '#model/records/party/journey.ts'
import { pendingDowntime, quotedJourneys } from '#model/rules/finance/pending-downtime.ts'
import { planDowntime } from '#model/rules/finance/plan-downtime.ts'
import { journeysOf } from '#model/rules/travel/journeys.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'

/** What the DM chose of some days to come. */
interface Days extends Pick<DowntimeReceipt, 'name' | 'days'> {
  /** Whether a new market season comes with them. */
  advanceSeason: boolean
}

/**
 * Works days out in place of those that wait. Whoever is on the road goes on, and who was to set out then still does, unless
 * that can't be paid or was called off: the days pass for everybody.
 */
export function planDays(table: CampaignTable, days: Days): DeviceCommand {
  const withStatus = (wanted: Journey['status']) =>
    journeysOf(table).flatMap(({ id, status }) => (status === wanted ? id : []))
  const underWay = withStatus('active')
  const [journeyId, ...journeyIds] = [...settingOut(table, days.days, withStatus('planned'), underWay), ...underWay]
  return { kind: 'downtime-plan', ...days, ...(journeyId !== undefined && { journeyId, journeyIds }) }
}

function settingOut(table: CampaignTable, days: number, planned: readonly string[], underWay: readonly string[]) {
  const pending = pendingDowntime(table)
  const prepared = pending ? quotedJourneys(pending.quote).map(({ journeyId }) => journeyId) : []
  const ready = prepared.filter((id) => planned.includes(id))
  if (ready.length === 0) return ready
  const plan = attempt(() => planDowntime(table, days, [...ready, ...underWay]))
  if (typeof plan === 'string') return []
  const payable = quotedJourneys(plan.quote).filter(({ lines }) => lines.every(({ short }) => !short))
  return ready.filter((id) => payable.some(({ journeyId }) => journeyId === id))
}

/** Works out anew what waits, as things stand by now. */
export function planAgain(table: CampaignTable, { name, days, quote }: DowntimeReceipt): DeviceCommand {
  return planDays(table, { name, days, advanceSeason: quote.tradeSeason !== undefined })
}
