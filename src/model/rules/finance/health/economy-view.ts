/*
 * Builds the rows of money in and out from two halves: the archives of ended sessions, and the
 * present ledger counted on top of them. Each half is remembered in a weak map, the present one
 * under the past it was built on, so a new past also drops the present count. Both tallies file
 * their flows under the same period keys, by which `economyView` joins them into rows for
 * sessions, the times between them, weeks and the whole campaign. `countPast` can do the first
 * half ahead of time.
 */
import { findById } from '../../../base/index-of-id.ts'
import { listChange } from '../../../base/list-change.ts'
import type { CampaignTable } from '../../../records/campaign-table.ts'
import type { CampaignReport } from '../../../records/journal/campaign-report.ts'
import type { Journal } from '../../../records/journal/journal.ts'
import { numberedSession, type PlaySession } from '../../../records/journal/play-session.ts'
import type { LedgerLine } from '../../../records/ledger/ledger-line.ts'
import { readWorld } from '../../../records/world/world-state.ts'
import type { UnreadSession } from '../../journal/learned-of-sessions.ts'
import { inPlaySession } from '../../journal/period-totals.ts'
import { campaignDayAt } from './campaign-day-at.ts'
import { agreementsOf, classificationContext } from './classification-context.ts'
import type { ClassifiedEntry } from './classify-ledger.ts'
import { type Flows, type FlowSummary, flowSummary, noFlows, sumFlows } from './flow-summary.ts'
import { type MoneyBooks, type MoneyLine, sessionBooks, sortLines } from './money-books.ts'
import { MoneyTally } from './money-tally.ts'
import { type NetWorth, partyNetWorth, partyScope } from './party-worth.ts'

/** Where the party's money came from and where it went, as far as this device knows. */
export interface EconomyView {
  /** By evening, and what moved between them. */
  sessions: FlowSummary[]
  /**
   * In ascending order; a week that neither tally has flows for gets no row.
   */
  weeks: FlowSummary[]
  campaign: FlowSummary
  unclassified: ClassifiedEntry[]
  /** How many ended sessions are kept online, and how many don't read. */
  notLoaded: number
  unreadable: number
  /** What the party owned at the end of each evening; null where nobody knows. */
  trend: { key: string; label: string; worth: NetWorth | null }[]
  now: NetWorth
}

/** What the ended sessions tell. */
interface Past {
  /**
   * Counts the archives that could be read; the present tally is derived from it.
   */
  tally: MoneyTally
  /**
   * By their start, which also gives them their numbers.
   */
  sessions: readonly PlaySession[]
  reports: readonly CampaignReport[]
  running: PlaySession | undefined
  /**
   * By the id of the report, as is `unavailable`; a report is in one of the two, not in both.
   */
  worths: ReadonlyMap<string, NetWorth>
  unavailable: ReadonlyMap<string, UnreadSession>
}

/** Does the first half of the work, which the view then finds done: both at once would hold up a page. */
export function countPast({ journal }: CampaignTable): void {
  // Nothing is returned, as `pastOf` keeps the result under the journal's sessions, where
  // `economyView` looks it up.
  pastOf(journal)
}

/** Archives that weren't read before are read here. */
export function economyView(table: CampaignTable): EconomyView {
  const past = pastOf(table.journal)
  const tallies = [past.tally, presentTally(past, table.ledger, partyScope(table))]
  const now = partyNetWorth(table)

  // Stays undefined where neither tally knows the period, so that a quiet time between sessions
  // can be told from one with flows.
  const inPeriod = (key: string) => joined(tallies.map(({ periods }) => periods.get(key)))
  const sessions = sessionRows(past, now, inPeriod)
  // Both tallies may know the same week, hence the set. Without the comparison, week 10 would sort
  // before week 2.
  const weeks = [...new Set(tallies.flatMap(({ weeks: known }) => [...known.keys()]))].toSorted((a, b) => a - b)
  const all = sumFlows(tallies.flatMap(({ periods }) => [...periods.values()]))
  const unavailable = [...past.unavailable.values()]
  // Times between sessions have no point of their own. A running session already carries the
  // present worth in its row, so "Now" is added just when none is running.
  const trend = sessions
    .filter(({ kind }) => kind === 'session')
    .map(({ key, label, number, worth }) => ({ key, label: number === null ? label : `S${number}`, worth }))
  return {
    sessions,
    weeks: weeks.map((week) => weekRow(week, joined(tallies.map((tally) => tally.weeks.get(week))) ?? noFlows())),
    campaign: flowSummary(all, { key: 'campaign', label: 'Campaign so far (loaded)', kind: 'between', worth: now }),
    unclassified: tallies.flatMap((tally) => tally.unclassified),
    notLoaded: unavailable.filter((why) => why === 'online').length,
    unreadable: unavailable.filter((why) => why === 'unreadable').length,
    trend: past.running ? trend : [...trend, { key: 'now', label: 'Now', worth: now }],
    now,
  }
}

function joined(flows: readonly (Flows | undefined)[]): Flows | undefined {
  const found = flows.filter((part) => part !== undefined)
  return found.length > 0 ? sumFlows(found) : undefined
}

/**
 * Keeps the time before a session apart from the session itself, since both are filed under the
 * same id.
 */
const between = (key: string) => `between:${key}`

/**
 * A line outside the session, or any line where there is no session, goes to the time before
 * `otherwise`.
 */
function periodIn(session: PlaySession | undefined, otherwise: string): (line: MoneyLine) => string {
  return (line) => (session && inPlaySession(session, line) ? session.id : between(otherwise))
}

/** What the past depends on, beside the sessions: a purchase changes none of it. */
const partsOfPast = ({ reports, finance, quests, world }: Journal) => [
  reports,
  finance,
  quests,
  readWorld(world).timeHistory,
]

/**
 * Keyed by the array itself, not by its content: an entry lasts as long as that array is in use,
 * and holds the latest past for it.
 */
const pasts = new WeakMap<Journal['sessions'], { parts: unknown[]; past: Past }>()

function pastOf(journal: Journal): Past {
  const parts = partsOfPast(journal)
  const known = pasts.get(journal.sessions)
  // Compares by identity, so it relies on changed parts being new objects. A part altered in place
  // would go on showing the old figures.
  if (known?.parts.every((part, index) => part === parts[index])) return known.past
  const past = readPast(journal)
  pasts.set(journal.sessions, { parts, past })
  return past
}

/**
 * Reads all reports before it counts any line, because a line may name an agreement that only
 * another session's books still list.
 */
function readPast(journal: Journal): Past {
  const sessions = journal.sessions.toSorted((a, b) => a.startedAt - b.startedAt)
  // The earliest comes first, for a line that stands in several archives is counted with the first
  // one that has it.
  const reports = (journal.reports ?? []).toSorted((a, b) => a.at - b.at)
  const unavailable = new Map<string, UnreadSession>()
  const readable = new Map<string, MoneyBooks>()
  for (const report of reports) {
    const books = sessionBooks.read(report)
    if (typeof books === 'string') unavailable.set(report.id, books)
    else readable.set(report.id, books)
  }
  const agreements = [agreementsOf(journal.finance), ...[...readable.values()].map((books) => books.agreements)]
  const tally = new MoneyTally(classificationContext(agreements, journal.quests), campaignDayAt(journal))
  // The map keeps the order in which reports were read. A report whose session is gone from the
  // list has no bounds to check, so its lines all go to the time before it.
  for (const [id, { lines }] of readable) tally.add(lines, periodIn(findById(sessions, id), id))
  const running = sessions.find(({ endedAt }) => endedAt === undefined)
  const worths = new Map([...readable].map(([id, { worth }]) => [id, worth]))
  return { tally, sessions, reports, running, worths, unavailable }
}

/**
 * What the last count covered. The ledger and the scope must be those that the tally was made
 * from, or the next comparison would go wrong.
 */
interface Present {
  ledger: readonly LedgerLine[]
  scope: ReadonlySet<string>
  tally: MoneyTally
}

const presents = new WeakMap<Past, Present>()

/**
 * The present ledger has tens of thousands of lines, and nearly always all but the last ones are counted already. Earlier
 * ones that a room sends later may belong to something that was counted without them: all is counted anew then.
 */
function presentTally(past: Past, ledger: readonly LedgerLine[], scope: ReadonlySet<string>): MoneyTally {
  const last = presents.get(past)
  const { added, removed } = listChange(last?.ledger ?? [], ledger)
  // Goes on only if nothing vanished, every new line is later than all counted ones, and the
  // purses are the same. A new line at the very time of the latest one already leads to a fresh
  // count.
  const goesOn =
    last &&
    removed.length === 0 &&
    added.every(({ at }) => at > last.tally.latest) &&
    last.scope.size === scope.size &&
    [...scope].every((id) => last.scope.has(id))
  const tally = goesOn ? last.tally : past.tally.next()
  // Adds to the remembered tally in place. That is why the ledger is stored with it right after: a
  // second call with the same ledger then finds nothing added. Without a running session, the
  // lines go to `between:now`.
  tally.add(sortLines(goesOn ? added : ledger, scope), periodIn(past.running, past.running?.id ?? 'now'))
  presents.set(past, { ledger, scope, tally })
  return tally
}

function sessionRows(
  { sessions, reports, running, worths, unavailable }: Past,
  now: NetWorth,
  flowsOf: (key: string) => Flows | undefined,
): FlowSummary[] {
  // Numbers follow the start, and unread sessions keep theirs, so a gap doesn't shift the later
  // ones.
  const evenings = sessions.map(({ id, name, endedAt }, index) => {
    return { id, label: numberedSession(name, index + 1), number: index + 1, inProgress: endedAt === undefined }
  })
  // Archives without a session in the list come after all others, and without a number.
  const others = reports
    .filter(({ id }) => !findById(sessions, id))
    .map(({ id, name }) => ({ id, label: name || 'Archived session', number: null, inProgress: false }))
  // Gives a list of one or none, so that a time in which nothing was counted leaves no row.
  const betweenRow = (id: string, label: string, worth: NetWorth | null = null) => {
    const flows = flowsOf(between(id))
    return flows ? [flowSummary(flows, { key: between(id), label, kind: 'between', worth })] : []
  }
  const rows = [...evenings, ...others].flatMap(({ id, ...row }) => {
    // The running session has no end yet, so it shows the present worth; an archive that wasn't
    // read gives null.
    const worth = id === running?.id ? now : (worths.get(id) ?? null)
    const why = unavailable.get(id)
    const known = { ...row, key: id, kind: 'session' as const, worth, ...(why && { unavailable: why }) }
    return [...betweenRow(id, `Before ${row.label}`), flowSummary(flowsOf(id) ?? noFlows(), known)]
  })
  // Has flows just when no session is running, for otherwise the present lines are filed under the
  // running one's id.
  return [...rows, ...betweenRow('now', 'Since the last session', now)]
}

function weekRow(week: number, flows: Flows): FlowSummary {
  // Weeks count from 0 and days from 1: week 0 has days 1–7, week 2 has days 15–21.
  const [first, last] = [7 * week + 1, 7 * week + 7]
  const label = `Week ${week + 1} · days ${first}–${last}`
  return flowSummary(flows, { key: `week:${week}`, label, kind: 'week', number: week + 1 })
}
