import type { LootPeriod } from '#model/rules/treasure/fairness/loot-periods.ts'
import { wholeCampaign } from '#model/rules/treasure/fairness/standing.ts'

/** Leads to the totals of a period, or to what one character received in it. */
export function fairnessLink(period: string = wholeCampaign, purseId?: string): string {
  const asked = period === wholeCampaign ? '' : `&period=${encodeURIComponent(period)}`
  return `/party?section=fairness${asked}${purseId === undefined ? '' : `&character=${encodeURIComponent(purseId)}`}`
}

/** "campaign to date", "Session 3 (in progress)". */
export function fairnessPeriodLabel(periods: readonly LootPeriod[], key: string): string {
  const period = periods.find((one) => one.key === key)
  if (!period) return 'campaign to date'
  return period.number === null ? period.label : `Session ${period.number}${period.live ? ' (in progress)' : ''}`
}
