import type { DowntimeReceipt } from '#model/records/finance/downtime-receipt.ts'
import { quotedJourneys } from '#model/rules/finance/pending-downtime.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'

/** Works days out in place of those that wait: who was to travel on them still does. */
export function planDays(
  { name, days }: Pick<DowntimeReceipt, 'name' | 'days'>,
  pending: DowntimeReceipt | undefined,
): DeviceCommand {
  const [journeyId, ...journeyIds] = pending ? quotedJourneys(pending.quote).map((journey) => journey.journeyId) : []
  return { kind: 'downtime-plan', name, days, ...(journeyId !== undefined && { journeyId, journeyIds }) }
}
