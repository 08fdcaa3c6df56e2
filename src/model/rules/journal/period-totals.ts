import { remembered } from '../../base/remembered.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import type { PlaySession } from '../../records/journal/play-session.ts'

type Session = Pick<PlaySession, 'startedAt' | 'endedAt' | 'startLedgerIds' | 'endLedgerIds'>

/** A session can list thousands of lines, and each line of the ledger is looked up there. */
const idSet = remembered((ids: readonly string[]): ReadonlySet<string> => new Set(ids))

/** The lines booked during a play session. Sessions that don't list their lines go by the time. */
export function periodLedgerLines(
  ledger: readonly LedgerLine[],
  { startedAt, endedAt, startLedgerIds, endLedgerIds }: Session,
  purseIds?: readonly string[],
): LedgerLine[] {
  const before = startLedgerIds && idSet(startLedgerIds)
  const until = endLedgerIds && idSet(endLedgerIds)
  return ledger.filter(
    ({ id, at, purseId }) =>
      (before ? !before.has(id) : at >= startedAt) &&
      (until ? until.has(id) : endedAt === undefined || at < endedAt) &&
      (!purseIds || purseIds.includes(purseId)),
  )
}

/** Whether money came in or went out, rather than from one purse to another. Older lines tell it by their words. */
export function isSpendingLine({ transactionType, summary }: Pick<LedgerLine, 'transactionType' | 'summary'>): boolean {
  if (transactionType) return transactionType !== 'transfer'
  return summary !== 'Transfer sent' && summary !== 'Transfer received' && !summary.startsWith('Gave ')
}

export interface PeriodTotals {
  /** All that moved, also between purses. */
  net: number
  received: number
  spent: number
}

export function periodTotals(
  ledger: readonly LedgerLine[],
  session: Session,
  purseIds?: readonly string[],
): PeriodTotals {
  const totals = { net: 0, received: 0, spent: 0 }
  for (const line of periodLedgerLines(ledger, session, purseIds)) {
    totals.net += line.copper
    if (!isSpendingLine(line)) continue
    if (line.copper > 0) totals.received += line.copper
    else totals.spent -= line.copper
  }
  return totals
}
