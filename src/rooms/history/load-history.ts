/*
 * Fetches older pages and ended sessions through an installed reader and puts them into the
 * history held for the window's seat. Each load remembers the history object it began with; when
 * the seat has changed by the time an answer comes, the answer is dropped and nobody is told.
 * Loads under way are kept in that history, so that the same page or session isn't asked for twice
 * at once. Loading everything runs these single loads one after another and keeps count.
 */
import type { HistoryAnswer, HistoryList, SeatCredential } from '#contract/rooms/room-answers.ts'
import { mostSessionsAhead } from '#contract/rooms/room-inputs.ts'
import { refuse } from '#model/base/refusal.ts'
import { failureText } from '#platform/failure-text.ts'
import { createListeners } from '#platform/listeners.ts'
import {
  chainOf,
  hasLoadableHistory,
  type History,
  historyLists,
  historyOf,
  loadableReports,
  tellHistory,
} from './held-history.ts'

/**
 * Asks either for a page of a list, by its cursor in `before`, or for an ended session by its id.
 * `held` carries hashes, so that the room can leave out the items of those pages.
 */
type HistoryQuestion =
  | { list: HistoryList; before: string; held: string[]; bulk?: true }
  | { report: string; next?: string[] }

export type HistoryReader = (question: SeatCredential & HistoryQuestion) => Promise<HistoryAnswer>

/** How many pages a question names as held. */
const mostHeld = 512

const movedOn = 'The campaign changed while earlier history was loading. Try again.'

const loads = createListeners()
/** Told when a load has ended, well or badly. */
export const subscribeHistoryLoaded = loads.subscribe

let read: HistoryReader | undefined

export function installHistoryReader(reader: HistoryReader): void {
  read = reader
}

/**
 * The seat comes from the history the load began with, not from whichever is current.
 */
function ask({ seat }: History, question: HistoryQuestion): Promise<HistoryAnswer> {
  if (!read || !seat) refuse('Open a shared campaign to load its earlier history.')
  return read({ ...seat, ...question })
}

/** Loads a part of a seat's history. `end` gets why that failed, if it did; another seat never hears of it. */
async function load<T>(begun: History, run: () => Promise<T>, end: (error: string | null) => void): Promise<T> {
  let error: string | null = null
  try {
    // The await lets the catch see a rejection. It also puts `end` after the caller has stored the
    // promise, so clearing the loading mark can't come too early.
    return await run()
  } catch (reason) {
    error = failureText(reason, 'Earlier history could not be loaded. Try again.')
    throw reason
  } finally {
    // Runs before the listeners are told, so they already see the load as ended.
    end(error)
    if (historyOf() === begun) {
      tellHistory()
      loads.notify()
    }
  }
}

/** Loads the next older page, or with `bulk` several; true when there are more. */
export async function loadEarlierHistory(name: HistoryList, { bulk = false } = {}): Promise<boolean> {
  const begun = historyOf()
  const list = begun[name]
  const { next } = chainOf(list)
  // A second caller gets the promise of the load under way; where nothing older is left, the
  // answer is false.
  if (list.loading || next === null) return list.loading ?? false
  list.error = null
  list.loading = load(
    begun,
    () => loadPages(begun, name, { before: next, ...(bulk && { bulk }) }),
    (error) => {
      delete list.loading
      list.error = error
    },
  )
  tellHistory()
  return list.loading
}

async function loadPages(begun: History, name: HistoryList, question: { before: string; bulk?: true }) {
  const { projection } = begun
  const { pages } = begun[name]
  // A map keeps the order of insertion, so with 600 pages the 512 that were added last are named.
  const held = Array.from(pages.values(), ({ hash }) => hash).slice(-mostHeld)
  const answer = await ask(begun, { list: name, held, ...question })
  if (historyOf() !== begun) return false
  // When the projection has changed meanwhile, the answer belongs to another way of reading and
  // isn't stored. The result still tells whether the list has more now.
  if (projection === begun.projection) {
    if (!('pages' in answer)) refuse(movedOn)
    for (const { cursor, prev, hash, items } of answer.pages) {
      // Items that were left out are looked up by hash, not by cursor. If no held page has that
      // hash, the load is refused rather than storing a page without its messages.
      const known = items ?? Array.from(pages.values()).find((page) => page.hash === hash)?.items
      pages.set(cursor, { cursor, prev, hash, items: known ?? refuse(movedOn) })
    }
  }
  return chainOf(begun[name]).next !== null
}

/** Loads an ended session, and some of the `next` ones along with it. One that loads already comes by itself. */
export async function loadArchivedReport(id: string, next: readonly string[] = []): Promise<void> {
  const begun = historyOf()
  const { reports, reportsLoading, projection } = begun
  // Returns at once for a session that still loads. Whoever needs its end takes the promise from
  // `reportsLoading`.
  if (reports.has(id) || reportsLoading.has(id)) return
  const loadReport = async () => {
    const answer = await ask(begun, { report: id, ...(next.length > 0 && { next: next.slice(0, mostSessionsAhead) }) })
    if (historyOf() !== begun || projection !== begun.projection) return
    if (!('value' in answer)) refuse(movedOn)
    // Sessions that came along are stored under their own ids, so a later call for one of them
    // returns without a question.
    for (const report of [answer.value, ...(answer.next ?? [])]) reports.set(report.id, report)
  }
  begun.reportError = null
  const loading = load(begun, loadReport, (error) => {
    reportsLoading.delete(id)
    begun.reportError = error
  })
  reportsLoading.set(id, loading)
  tellHistory()
  await loading
}

/** Loads everything that this seat may read, and ends with the first failure. */
export async function loadAllHistory(): Promise<void> {
  const begun = historyOf()
  if (!hasLoadableHistory()) return
  const unloaded = loadableReports()
  const hasMore = (name: HistoryList) => chainOf(begun[name]).next !== null
  const count = (done: number, total: number) => {
    // Adds to both numbers, since the total isn't known at the start: a page that reveals another
    // one turns 1 of 3 into 2 of 4.
    begun.all = { done: (begun.all?.done ?? 0) + done, total: (begun.all?.total ?? 0) + total }
    if (historyOf() === begun) tellHistory()
  }
  count(0, unloaded.length + historyLists.filter(hasMore).length)
  try {
    for (const name of historyLists)
      while (historyOf() === begun && hasMore(name)) count(1, (await loadEarlierHistory(name, { bulk: true })) ? 1 : 0)
    for (const [index, id] of unloaded.entries()) {
      if (historyOf() !== begun) return
      // The ids after this one are offered as `next`. Those that came along earlier pass through
      // without a question and still count as a step.
      await (begun.reportsLoading.get(id) ?? loadArchivedReport(id, unloaded.slice(index + 1)))
      count(1, 0)
    }
  } finally {
    // Cleared on success, failure and a change of seat alike, so no progress stays behind.
    begun.all = null
    if (historyOf() === begun) tellHistory()
  }
}
