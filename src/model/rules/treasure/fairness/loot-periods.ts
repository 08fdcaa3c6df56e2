import { findById } from '../../../base/index-of-id.ts'
import { byCodeUnit } from '../../../base/text.ts'
import type { CampaignTable } from '../../../records/campaign-table.ts'
import type { CampaignReport } from '../../../records/journal/campaign-report.ts'
import type { PlaySession } from '../../../records/journal/play-session.ts'
import type { LedgerLine } from '../../../records/ledger/ledger-line.ts'
import { inPlaySession } from '../../journal/period-totals.ts'
import { archivedTally } from './archived-tally.ts'
import { type LootReceipt, notCountedReason } from './loot-line.ts'
import { type LootTally, type NotCountedLine, type PartyMember, tallyLoot } from './loot-tally.ts'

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
  unavailable?: 'not-seated' | 'unreadable' | 'online'
}

export type PeriodReceipt = LootReceipt & {
  period: string
  /** The line that cancelled it, or that it cancels. */
  reversedBy?: string
  reversalOf?: string
}

/** All the loot that a campaign tells of, by the time in which it came. */
export interface LootPeriodIndex {
  periods: LootPeriod[]
  receipts: PeriodReceipt[]
  others: (NotCountedLine & { period: string })[]
  party: ReadonlyMap<string, readonly PartyMember[]>
  names: ReadonlyMap<string, string>
  everEligible: ReadonlySet<string>
}

type Parts = Pick<CampaignTable, 'purses' | 'ledger' | 'journal'>

const known = new WeakMap<CampaignTable['ledger'], Parts & { index: LootPeriodIndex }>()

/** Gathered once for each change of the campaign. Archives that weren't read before are read here. */
export function lootPeriodIndex(table: CampaignTable): LootPeriodIndex {
  const { purses, ledger, journal } = table
  const earlier = known.get(ledger)
  if (earlier?.journal === journal && earlier.purses === purses) return earlier.index
  const index = new Gathering(table).finish()
  known.set(ledger, { purses, ledger, journal, index })
  return index
}

/** Goes through the archives, the oldest first, and then the current ledger: a line counts where it is met first. */
class Gathering {
  readonly #periods = new Map<string, LootPeriod>()
  readonly #receipts = new Map<string, PeriodReceipt>()
  readonly #others: LootPeriodIndex['others'] = []
  readonly #voids: { line: LedgerLine; period: string }[] = []
  readonly #seen = new Set<string>()
  readonly #party = new Map<string, readonly PartyMember[]>()
  readonly #names = new Map<string, string>()
  readonly #everEligible = new Set<string>()

  constructor(table: CampaignTable) {
    const { reports = [] } = table.journal
    const sessions = table.journal.sessions.toSorted((a, b) => a.startedAt - b.startedAt)
    for (const [index, { id, name, startedAt: at, endedAt }] of sessions.entries()) {
      const isUnread = endedAt !== undefined && !findById(reports, id)
      const period = {
        key: id,
        label: `Session ${index + 1} · ${name}`,
        number: index + 1,
        live: endedAt === undefined,
      }
      this.#periods.set(id, { ...period, at, ...(isUnread && { unavailable: 'not-seated' }) })
    }
    for (const report of reports.toSorted((a, b) => a.at - b.at)) this.#addReport(report, findById(sessions, report.id))
    this.#addTally(
      tallyLoot(table, table.journal.fairness),
      sessions.find(({ endedAt }) => endedAt === undefined),
    )
    this.#addReversals()
  }

  #addReport(report: CampaignReport, session: PlaySession | undefined): void {
    const tally = archivedTally(report)
    if (typeof tally !== 'string') {
      this.#addTally(tally, session)
      return
    }
    const { id, name, at } = report
    const key = session ? id : `report:${id}`
    const { label = name, number = null } = this.#periods.get(key) ?? {}
    this.#periods.set(key, { key, label, number, live: false, at, unavailable: tally })
  }

  #addTally(tally: LootTally, session: PlaySession | undefined): void {
    const periodOf = (line: Pick<LedgerLine, 'id' | 'at'>) =>
      session && inPlaySession(session, line) ? session.id : betweenSessions
    if (session) this.#party.set(session.id, tally.party)
    for (const [id, name] of tally.names) if (!this.#names.has(id)) this.#names.set(id, name)
    for (const id of tally.eligible) this.#everEligible.add(id)
    for (const receipt of tally.counted) {
      const { lineId: id, at } = receipt
      if (this.#isNew(id)) this.#receipts.set(id, { ...receipt, period: periodOf({ id, at }) })
    }
    for (const line of tally.others) {
      const { lineId: id, at } = line
      if (this.#isNew(id)) this.#others.push({ ...line, period: periodOf({ id, at }) })
    }
    for (const line of tally.voids) this.#voids.push({ line, period: periodOf(line) })
  }

  #isNew(id: string): boolean {
    const isNew = !this.#seen.has(id)
    this.#seen.add(id)
    return isNew
  }

  /** A reversal takes back what it cancels, at the time at which it was made. */
  #addReversals(): void {
    const reversals: PeriodReceipt[] = []
    for (const { line, period } of this.#voids) {
      const { id: lineId, at, purseId, summary, copper, reversalOf = '' } = line
      if (!this.#isNew(lineId)) continue
      const reversed = this.#receipts.get(reversalOf)
      if (!reversed) {
        this.#others.push({ lineId, purseId, at, summary, copper, reason: notCountedReason(line), period })
        continue
      }
      const { coins, items, unvalued, label } = reversed
      const less = { coins: -coins || 0, items: -items || 0, unvalued: -unvalued || 0 }
      reversals.push({
        ...reversed,
        ...less,
        lineId,
        at,
        label: `Reversal · ${label}`,
        detail: summary,
        reversalOf,
        period,
      })
      this.#receipts.set(reversalOf, { ...reversed, reversedBy: lineId })
    }
    for (const reversal of reversals) this.#receipts.set(reversal.lineId, reversal)
  }

  finish(): LootPeriodIndex {
    const receipts = [...this.#receipts.values()]
    const others = this.#others.toSorted((a, b) => a.at - b.at)
    if ([...receipts, ...others].some(({ period }) => period === betweenSessions)) {
      const between = { key: betweenSessions, label: 'Between sessions', number: null, live: false, at: 0 }
      this.#periods.set(betweenSessions, between)
    }
    return {
      periods: [...this.#periods.values()].toSorted(byNumber),
      receipts: receipts.toSorted((a, b) => a.at - b.at || byCodeUnit(a.lineId, b.lineId)),
      others,
      party: this.#party,
      names: this.#names,
      everEligible: this.#everEligible,
    }
  }
}

function byNumber(a: LootPeriod, b: LootPeriod): number {
  if (a.number === null || b.number === null)
    return Number(a.number === null) - Number(b.number === null) || a.at - b.at
  return a.number - b.number
}
