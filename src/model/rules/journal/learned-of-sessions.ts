import { deepFreeze } from '../../base/frozen.ts'
import { isRecord } from '../../base/is-record.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { CampaignReport } from '../../records/journal/campaign-report.ts'
import { isDeferredReport, recordOfText } from './deferred-report.ts'

/** Why nothing can be told of an ended session: its text is kept online, or doesn't read. */
export type UnreadSession = 'online' | 'unreadable'

/**
 * What is learned of ended sessions, once of each. Each is a whole campaign as text, and years of play leave a hundred: only
 * this stays in memory. They never change: a corrected one is another record, whatever its text looks like.
 */
export function learnedOfSessions<Learned extends object>(
  learn: (archive: ReturnType<typeof parseForFigures>) => Learned,
) {
  const learned = new WeakMap<CampaignReport, Learned | UnreadSession>()

  function remember(report: CampaignReport, told: Learned | UnreadSession): typeof told {
    learned.set(report, told)
    return told
  }

  function readText(report: CampaignReport): Learned | UnreadSession {
    if (isDeferredReport(report)) return 'online'
    if (report.error !== undefined) return 'unreadable'
    try {
      return learn(parseForFigures(report.snapshot))
    } catch {
      return 'unreadable'
    }
  }

  return {
    known: (report: CampaignReport) => learned.get(report),
    /** Takes over what was read elsewhere. */
    remember,
    read(report: CampaignReport): Learned | UnreadSession {
      const known = learned.get(report)
      if (known) return known
      // It is on this device, and hasn't been read for this yet.
      return recordOfText(report) === undefined ? remember(report, readText(report)) : 'online'
    },
    /** Reads one whose text is kept elsewhere: from then on, it counts as if it were here. */
    readKeptElsewhere: (report: CampaignReport, snapshot: string): void => {
      const { deferred: _, ...whole } = report
      remember(report, readText({ ...whole, snapshot }))
    },
  }
}

/**
 * Of an archived campaign only what sums are made of: maps and goods are nearly all of its text, and checking them would
 * take many times as long.
 */
function parseForFigures(snapshot: string): { table: CampaignTable; fairness: unknown } {
  const { purses, ledger, journal, holdings, fairness } = JSON.parse(snapshot) as Record<string, unknown>
  if (!Array.isArray(purses) || !Array.isArray(ledger)) throw new TypeError('No campaign.')
  const { events = [], world, tradeEconomy, fleet, finance } = isRecord(journal) ? journal : {}
  const pick = (section: unknown, ...names: string[]) =>
    isRecord(section) ? Object.fromEntries(names.map((name) => [name, section[name]])) : undefined
  const setting = deepFreeze({
    purses,
    journal: {
      sessions: [],
      requests: [],
      events,
      world: pick(world, 'characterPositions', 'npcs'),
      tradeEconomy: pick(tradeEconomy, 'exchanges'),
      fleet: pick(fleet, 'aboard'),
      finance,
    },
  })
  const table = { ...setting, ledger, holdings: Array.isArray(holdings) ? holdings : [] }
  return { table: table as unknown as CampaignTable, fairness }
}
