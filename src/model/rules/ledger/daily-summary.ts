import type { LedgerLine } from '../../records/ledger/ledger-line.ts'

/** Lines begin with it that no person wrote or caused by an act of their own. */
export const settled = 'Finance: '

/** What a line says without its own day: a project or a ship that is paid for on ninety days is told once. */
export function dailySummary(summary: string): string {
  return summary.replace(/(, day \d+|; \d+ cp unpaid)$/, '')
}

/** What was paid on each of some days that passed together, as one line: they are recorded at one moment. */
export function daysAsOne(lines: readonly LedgerLine[]): LedgerLine[] {
  const sums = new Map<string, LedgerLine>()
  for (const line of lines) {
    const key = repeatedKey(line)
    const sum = sums.get(key)
    sums.set(key, sum ? { ...sum, summary: dailySummary(sum.summary), copper: sum.copper + line.copper } : line)
  }
  return [...sums.values()]
}

/** What was bought or traded has a record of its own to read, and what people did themselves may be taken back. */
export const repeatedKey = ({ id, at, purseId, transactionType, trade, summary }: LedgerLine) =>
  transactionType === 'purchase' || trade || !summary.startsWith(settled)
    ? id
    : JSON.stringify([at, purseId, transactionType, dailySummary(summary)])
