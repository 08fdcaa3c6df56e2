import { remembered } from '../../base/remembered.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import type { PlaySession } from '../../records/journal/play-session.ts'
import { withoutTakenBack } from '../ledger/voided-line.ts'

type Session = Pick<PlaySession, 'startedAt' | 'endedAt' | 'startLedgerIds' | 'endLedgerIds'>

/** A session can list thousands of lines, and each line of the ledger is looked up there. */
const idSet = remembered((ids: readonly string[]): ReadonlySet<string> => new Set(ids))

/** Whether a line was booked during a play session. Sessions that don't list their lines go by the time. */
export function inPlaySession(
  { startedAt, endedAt, startLedgerIds, endLedgerIds }: Session,
  { id, at }: Pick<LedgerLine, 'id' | 'at'>,
): boolean {
  return (
    (startLedgerIds ? !idSet(startLedgerIds).has(id) : at >= startedAt) &&
    (endLedgerIds ? idSet(endLedgerIds).has(id) : endedAt === undefined || at < endedAt)
  )
}

/** The same for the time after a play session: what was done before its end may have come later. */
export function isSinceSession(
  { endedAt = Infinity, endLedgerIds }: Session,
  { id, at }: Pick<LedgerLine, 'id' | 'at'>,
): boolean {
  return endLedgerIds ? !idSet(endLedgerIds).has(id) : at >= endedAt
}

export function periodLedgerLines(
  ledger: readonly LedgerLine[],
  session: Session,
  purseIds?: readonly string[],
): LedgerLine[] {
  return ledger.filter((line) => inPlaySession(session, line) && (!purseIds || purseIds.includes(line.purseId)))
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

export function ledgerTotals(lines: readonly LedgerLine[]): PeriodTotals {
  const totals = { net: 0, received: 0, spent: 0 }
  for (const line of withoutTakenBack(lines)) {
    totals.net += line.copper
    if (!isSpendingLine(line)) continue
    if (line.copper > 0) totals.received += line.copper
    else totals.spent -= line.copper
  }
  return totals
}

interface MovementPart {
  label: string
  copper: number
  /** Either way is possible. */
  signed?: boolean
}

/** What a net movement is the sum of: also what moved between purses of which only one counts here. */
export function movementParts({ received, spent, net }: PeriodTotals): MovementPart[] {
  const transfers = net - received + spent
  return [
    { label: 'Received', copper: received },
    { label: 'Spent', copper: -spent },
    ...(transfers === 0 ? [] : [{ label: 'Internal transfers', copper: transfers, signed: true }]),
  ]
}

/** Of these purses, or of everybody: what an exchange paid or took is its own, and would undo each sale there. */
export function periodTotals(
  ledger: readonly LedgerLine[],
  session: Session,
  purseIds?: readonly string[],
): PeriodTotals {
  const lines = periodLedgerLines(ledger, session, purseIds)
  return ledgerTotals(purseIds ? lines : lines.filter(({ trade }) => trade?.leg !== 'treasury'))
}

/** The play session that goes on, with what has moved in it so far. */
export const runningSessionTotals = remembered(({ journal, ledger }: CampaignTable) => {
  const session = journal.sessions.find(({ endedAt }) => endedAt === undefined)
  return session && { session, ...periodTotals(ledger, session) }
})
