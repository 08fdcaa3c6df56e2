import { type Entry, type HistoryPage, historyPages } from '#contract/rooms/history-pages.ts'
import type { HistoryHeads, HistoryList, SeatCredential } from '#contract/rooms/room-answers.ts'
import { findById } from '#model/base/index-of-id.ts'
import { byId } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import { isDeferredReport } from '#model/rules/journal/deferred-report.ts'
import { chainOf, type History, historyLists, historyOf, type ListHistory, tellHistory } from './held-history.ts'
import { loadEarlierHistory } from './load-history.ts'

interface RoomAnswer {
  history?: HistoryHeads
  table: Pick<CampaignTable, 'journal'>
}

/** What this device has already. */
interface Device extends Pick<CampaignTable, HistoryList> {
  reports?: readonly CampaignReport[]
}

/**
 * Takes over what an answer tells of its history. A campaign that was just put online, or that its DM has at home, isn't
 * fetched again.
 */
export function recordRoomHistory(seat: SeatCredential, answer: RoomAnswer, device?: Device): void {
  const last = historyOf()
  const history = historyOf(seat)
  const { reports: onDevice = [] } = device ?? {}
  const { projection = null, ...heads } = answer.history ?? { ledger: null, notes: null }
  if (projection !== history.projection) forgetLoaded(history)
  history.projection = projection
  takeReports(history, answer.table.journal.reports ?? [], { onDevice, isFirst: history !== last })
  for (const name of historyLists) {
    const list = history[name]
    const head = heads[name]
    if (device && head !== null && head !== list.head && !list.pages.has(head)) takePages(list.pages, device[name])
    list.head = head
  }
  tellHistory()

  // Where the newest lines that were loaded have moved into a page, nothing older connects without it.
  for (const name of historyLists) {
    const list = history[name]
    if (list.pages.size > 0 && !list.loading && chainOf(list).connected.length === 0)
      void loadEarlierHistory(name).catch(() => undefined)
  }
}

/** What a seat read under other circumstances may read otherwise now. */
function forgetLoaded(history: History): void {
  history.reports.clear()
  history.reportError = null
  for (const name of historyLists) {
    history[name].pages.clear()
    history[name].error = null
  }
}

/** Whether the room doesn't have a session's text either. */
const isLacking = ({ awaited, error }: Pick<CampaignReport, 'awaited' | 'error'>) => !!awaited || error !== undefined

interface OwnReports {
  onDevice: readonly CampaignReport[]
  /** The first answer since this window has its seat. */
  isFirst: boolean
}

function takeReports(history: History, named: readonly CampaignReport[], { onDevice, isFirst }: OwnReports): void {
  const { reports } = history
  const ids = new Set(named.map(({ id }) => id))
  for (const id of reports.keys()) if (!ids.has(id)) reports.delete(id)
  history.deferred = named.filter(isDeferredReport).map(({ id }) => id)
  history.awaited = named.flatMap(({ id, awaited }) => (awaited ? id : []))
  history.sessions = named.length
  history.lacking = named.filter(isLacking)
  for (const { deferred, awaited, error, ...report } of named) {
    // What the room lacks is nowhere else. Of other sessions, the device may later show one by itself, with no more in it
    // than it has.
    const isOnlyHere = isLacking({ awaited, error })
    const counts = (isOnlyHere || (deferred && isFirst)) && !reports.has(report.id)
    const own = counts ? findById(onDevice, report.id) : undefined
    if (own?.at === report.at && !isDeferredReport(own) && own.error === undefined)
      reports.set(report.id, { ...report, snapshot: own.snapshot })
  }
}

/** Counts what the device has as loaded. What isn't the same as in the room doesn't connect, and shows nowhere. */
function takePages(pages: Map<string, HistoryPage>, list: readonly Entry[]): void {
  const own = historyPages(list)
  // A device that has loaded nothing has no more than the newest lines.
  if (own.length > 1) for (const page of own) pages.set(page.cursor, page)
}

/** The room's table with all that was loaded in its place. */
export function mergeLoadedHistory(table: CampaignTable): CampaignTable {
  const { seat, ledger, notes, reports: loaded } = historyOf()
  if (!seat) return table
  const { reports } = table.journal
  const whole = (report: CampaignReport) =>
    isDeferredReport(report) || report.error !== undefined ? (loaded.get(report.id) ?? report) : report
  const merged = {
    ledger: withEarlier(ledger, table.ledger),
    notes: withEarlier(notes, table.notes),
    journal: loaded.size > 0 && reports ? { ...table.journal, reports: reports.map(whole) } : table.journal,
  }
  const isSame = historyLists.every((name) => merged[name] === table[name]) && merged.journal === table.journal
  return isSame ? table : { ...table, ...merged }
}

/** By the newest page of a chain, what all of it holds in the order of ids, in which the device gives it back. */
const entriesOf = new WeakMap<HistoryPage, { oldest: HistoryPage; entries: readonly Entry[] }>()

function withEarlier<T extends Entry>(list: ListHistory, recent: readonly T[]): readonly T[] {
  const { connected } = chainOf(list)
  const [oldest, newest] = [connected[0], connected.at(-1)]
  if (!oldest || !newest) return recent
  let known = entriesOf.get(newest)
  if (known?.oldest !== oldest) {
    known = { oldest, entries: connected.flatMap(({ items }) => items).toSorted(byId) }
    entriesOf.set(newest, known)
  }
  const ids = new Set(recent.map(({ id }) => id))
  // Two lists that are in order are quickly one.
  return [...(known.entries as readonly T[]).filter(({ id }) => !ids.has(id)), ...recent].toSorted(byId)
}
