import type { BroughtByDays, DowntimeReceipt } from '../../records/finance/downtime-receipt.ts'
import type { ActivityEvent } from '../../records/journal/activity-event.ts'
import type { Journal } from '../../records/journal/journal.ts'
import type { PlaySession } from '../../records/journal/play-session.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import { dailySummary } from '../ledger/daily-summary.ts'

/**
 * The days that passed since the last evening of play, those with which it ended among them. What passed while it was
 * played belongs to it, and says nothing of the time until the next one.
 */
export function daysSinceLastEvening({ finance, sessions }: Pick<Journal, 'finance' | 'sessions'>): DowntimeReceipt[] {
  const lastEnd = sessions.reduce((latest, { endedAt = Infinity }) => Math.max(latest, endedAt), 0)
  return (finance?.downtime ?? []).filter(({ appliedAt = -1 }) => appliedAt >= lastEnd)
}

/** The days that belong to an evening: those that passed after the last one ended, and then those within it. */
export function daysOfSession(
  { finance, sessions }: Pick<Journal, 'finance' | 'sessions'>,
  { startedAt, endedAt = Infinity }: Pick<PlaySession, 'startedAt' | 'endedAt'>,
): { before: DowntimeReceipt[]; during: DowntimeReceipt[] } {
  const ends = sessions.flatMap((session) => session.endedAt ?? [])
  const lastEnd = ends.filter((end) => end <= startedAt).reduce((latest, end) => Math.max(latest, end), -1)
  const between = (from: number, to: number) =>
    (finance?.downtime ?? []).filter(({ appliedAt = -1 }) => appliedAt > from && appliedAt <= to)
  return { before: between(lastEnd, startedAt), during: between(startedAt, endedAt) }
}

/** Of how many periods of days it is kept what they brought: players may miss an evening or two. */
const keptPeriods = 5

/** The earlier ones of those that still tell what they brought, once another one joins them. */
export function daysToForget({ finance }: Pick<Journal, 'finance'>): DowntimeReceipt[] {
  return (finance?.downtime ?? []).filter(({ brought }) => brought).slice(0, 1 - keptPeriods)
}

/** Years at a large estate are told in part. */
const mostBrought = 200

/** What some days wrote for players to read, without what only an undoing needs. */
export function broughtByDays(
  name: string,
  lines: readonly LedgerLine[],
  events: readonly ActivityEvent[],
): BroughtByDays {
  const sums = new Map<string, LedgerLine>()
  for (const { id, at, purseId, shopId, copper, transactionType, hiddenShop, ...line } of lines) {
    const summary = dailySummary(line.summary.replace(/^Finance: /, '').replace(`${name}: `, ''))
    const key = JSON.stringify([purseId, shopId, summary])
    const sum = sums.get(key)
    if (sum) sum.copper += copper
    else {
      const known = { ...(transactionType && { transactionType }), ...(hiddenShop && { hiddenShop }) }
      sums.set(key, { id, at, purseId, shopId, copper, summary, ...known })
    }
  }
  return {
    ledger: [...sums.values()].slice(0, mostBrought),
    events: events.filter(({ dmOnly }) => !dmOnly).slice(0, mostBrought),
  }
}
