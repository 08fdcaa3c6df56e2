import type { DowntimeReceipt } from '../../records/finance/downtime-receipt.ts'
import type { Journal } from '../../records/journal/journal.ts'

/** The days that passed since the last evening of play began: those with which it began belong to the one before. */
export function daysSinceLastStart({ finance, sessions }: Pick<Journal, 'finance' | 'sessions'>): DowntimeReceipt[] {
  const lastStart = sessions.reduce((latest, { startedAt }) => Math.max(latest, startedAt), -1)
  return (finance?.downtime ?? []).filter(({ appliedAt = -1 }) => appliedAt > lastStart)
}
