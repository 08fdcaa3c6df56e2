import { findById } from '../../../base/index-of-id.ts'
import { byCodeUnit } from '../../../base/text.ts'
import type { CampaignTable } from '../../../records/campaign-table.ts'
import type { CampaignReport } from '../../../records/journal/campaign-report.ts'
import { numberedSession, type PlaySession } from '../../../records/journal/play-session.ts'
import type { LedgerLine } from '../../../records/ledger/ledger-line.ts'
import type { UnreadSession } from '../../journal/learned-of-sessions.ts'
import { inPlaySession } from '../../journal/period-totals.ts'
import { type LootReceipt, notCountedReason } from './loot-line.ts'
import { type LootTally, type PartyMember, sessionTallies, tallyLoot } from './loot-tally.ts'

export const betweenSessions = 'between'

/** A play session, or the time outside of all. */
export interface LootPeriod {
  key: string
  label: string
  /** The first session is 1. */
  number: number | null
  /** It goes on. */
  live: boolean
  at: number
  /** Why nothing of it counts: another seat's archive, one that doesn't read, or one that is still online. */
  unavailable?: 'not-seated' | UnreadSession
}

export type PeriodReceipt = LootReceipt & {
  period: string
  /** The line that cancelled it, or that it cancels. */
  reversedBy?: string
  reversalOf?: string
}

/** A line of a character's ledger that isn't loot, and why. */
export interface NotCountedLine extends Pick<LedgerLine, 'id' | 'at' | 'summary' | 'copper'> {
  reason: string
  period: string
}

/** All the loot that a campaign tells of, by the time in which it came. */
export interface LootPeriodIndex {
  periods: LootPeriod[]
  receipts: PeriodReceipt[]
  party: ReadonlyMap<string, readonly PartyMember[]>
  names: ReadonlyMap<string, string>
  everEligible: ReadonlySet<string>
  /** What else a character received and paid. Worked out when it is asked for: most lines are never looked at. */
  notCounted: (purseId: string) => NotCountedLine[]
}

type Parts = Pick<CampaignTable, 'purses' | 'ledger' | 'journal'>

const known = new WeakMap<CampaignTable['ledger'], Parts & { index: LootPeriodIndex }>()

/** Gathered once for each change of the campaign. Archives that weren't read before are read here. */
export function lootPeriodIndex(table: CampaignTable): LootPeriodIndex {
  const { purses, ledger, journal } = table
  const earlier = known.get(ledger)
  if (earlier?.journal === journal && earlier.purses === purses) return earlier.index
  const index = buildIndex(table)
  known.set(ledger, { purses, ledger, journal, index })
  return index
}

/** One ledger, and the session that it belongs to. */
interface Source {
  tally: LootTally
  session: PlaySession | undefined
}

function periodIn({ session }: Source, line: Pick<LedgerLine, 'id' | 'at'>): string {
  return session && inPlaySession(session, line) ? session.id : betweenSessions
}

function buildIndex(table: CampaignTable): LootPeriodIndex {
  const { reports = [] } = table.journal
  const sessions = table.journal.sessions.toSorted((a, b) => a.startedAt - b.startedAt)
  const periods = sessionPeriods(sessions, reports)
  const sources: Source[] = []
  for (const report of reports.toSorted((a, b) => a.at - b.at)) {
    const tally = sessionTallies.read(report)
    const session = findById(sessions, report.id)
    if (typeof tally !== 'string') {
      sources.push({ tally, session })
      continue
    }
    const { id, name, at } = report
    const key = session ? id : `report:${id}`
    const { label = name, number = null } = periods.get(key) ?? {}
    periods.set(key, { key, label, number, live: false, at, unavailable: tally })
  }
  const running = sessions.find(({ endedAt }) => endedAt === undefined)
  sources.push({ tally: tallyLoot(table, table.journal.fairness), session: running })

  const receipts = gatherReceipts(sources)
  const isBetween = (source: Source) =>
    source.tally.others.some((line) => periodIn(source, line) === betweenSessions) ||
    source.tally.voids.some((line) => periodIn(source, line) === betweenSessions)
  if (receipts.some(({ period }) => period === betweenSessions) || sources.some(isBetween)) {
    const between = { key: betweenSessions, label: 'Between sessions', number: null, live: false, at: 0 }
    periods.set(betweenSessions, between)
  }
  return {
    periods: [...periods.values()].toSorted(byNumber),
    receipts,
    party: new Map(sources.flatMap(({ tally, session }) => (session ? [[session.id, tally.party]] : []))),
    // The first that names somebody wins.
    names: new Map(sources.toReversed().flatMap(({ tally }) => [...tally.names])),
    everEligible: new Set(sources.flatMap(({ tally }) => [...tally.eligible])),
    notCounted: (purseId) => notCountedLines(sources, receipts, purseId),
  }
}

function sessionPeriods(sessions: readonly PlaySession[], reports: readonly CampaignReport[]): Map<string, LootPeriod> {
  return new Map(
    sessions.map(({ id, name, startedAt: at, endedAt }, index) => {
      const isUnread = endedAt !== undefined && !findById(reports, id)
      const [number, live] = [index + 1, endedAt === undefined]
      const period = { key: id, label: numberedSession(name, number), number, live, at }
      return [id, { ...period, ...(isUnread && { unavailable: 'not-seated' }) }]
    }),
  )
}

/** All receipts, the oldest ledger first: a line counts where it is met first. Reversals take back what they cancel. */
function gatherReceipts(sources: readonly Source[]): PeriodReceipt[] {
  const receipts = new Map<string, PeriodReceipt>()
  for (const source of sources)
    for (const receipt of source.tally.counted) {
      const { lineId: id, at } = receipt
      if (!receipts.has(id)) receipts.set(id, { ...receipt, period: periodIn(source, { id, at }) })
    }
  const reversals = new Map<string, PeriodReceipt>()
  for (const source of sources)
    for (const line of source.tally.voids) {
      const { id: lineId, at, summary: detail, reversalOf = '' } = line
      const reversed = receipts.get(reversalOf)
      if (!reversed || receipts.has(lineId) || reversals.has(lineId)) continue
      const { coins, items, unvalued } = reversed
      reversals.set(lineId, {
        ...reversed,
        lineId,
        at,
        coins: -coins || 0,
        items: -items || 0,
        unvalued: -unvalued || 0,
        label: `Reversal · ${reversed.label}`,
        detail,
        reversalOf,
        period: periodIn(source, line),
      })
      receipts.set(reversalOf, { ...reversed, reversedBy: lineId })
    }
  return [...receipts.values(), ...reversals.values()].toSorted((a, b) => a.at - b.at || byCodeUnit(a.lineId, b.lineId))
}

function notCountedLines(
  sources: readonly Source[],
  receipts: readonly PeriodReceipt[],
  purseId: string,
): NotCountedLine[] {
  const seen = new Set(receipts.map(({ lineId }) => lineId))
  const lines: NotCountedLine[] = []
  for (const source of sources)
    for (const line of [...source.tally.others, ...source.tally.voids]) {
      if (line.purseId !== purseId || seen.has(line.id)) continue
      seen.add(line.id)
      const { id, at, summary, copper } = line
      lines.push({ id, at, summary, copper, reason: notCountedReason(line), period: periodIn(source, line) })
    }
  return lines.toSorted((a, b) => a.at - b.at)
}

function byNumber(a: LootPeriod, b: LootPeriod): number {
  if (a.number === null || b.number === null)
    return Number(a.number === null) - Number(b.number === null) || a.at - b.at
  return a.number - b.number
}
