import type { HistoryPage } from '#contract/rooms/history-pages.ts'
import type { HistoryList, SeatCredential } from '#contract/rooms/room-answers.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import { createListeners } from '#platform/listeners.ts'

/*
 * A room sends the newest lines and messages of a campaign, and of its ended sessions the names. What lies longer back is
 * fetched when somebody wants it, and kept here for as long as this window has its seat.
 */

export const historyLists = ['ledger', 'notes'] as const

export interface HistoryListState {
  /** The room has older ones than this window. */
  more: boolean
  loaded: number
  loading: boolean
  error: string | null
}

export interface HistoryState extends Readonly<Record<HistoryList, HistoryListState>> {
  /** The ids of ended sessions that are loaded, and of those that load. */
  reports: ReadonlySet<string>
  reportsLoading: ReadonlySet<string>
  reportError: string | null
  /** How far the whole history is loaded, while it is. */
  all: { done: number; total: number } | null
}

export interface ListHistory {
  /** The newest page that the room's table lacks. */
  head: string | null
  pages: Map<string, HistoryPage>
  error: string | null
  loading?: Promise<boolean>
}

export interface History {
  seat?: SeatCredential
  /** Another one when the seat reads ended sessions in another way. */
  projection: string | null
  ledger: ListHistory
  notes: ListHistory
  reports: Map<string, CampaignReport>
  /** The ended sessions that the room's table only names. */
  deferred: readonly string[]
  reportsLoading: Map<string, Promise<void>>
  reportError: string | null
  all: HistoryState['all']
}

const emptyList = (): ListHistory => ({ head: null, pages: new Map(), error: null })

const emptyHistory = (seat?: SeatCredential): History => ({
  seat,
  projection: null,
  ledger: emptyList(),
  notes: emptyList(),
  reports: new Map(),
  deferred: [],
  reportsLoading: new Map(),
  reportError: null,
  all: null,
})

const { subscribe, notify } = createListeners()
let history = emptyHistory()
let state: HistoryState | undefined

/** Told of every change. */
export const subscribeHistory = subscribe

export function tellHistory(): void {
  state = undefined
  notify()
}

/** What a seat has loaded; this window's last one by default. Another seat begins anew: what still loads for the last is lost. */
export function historyOf(seat?: SeatCredential): History {
  if (!seat) return history
  const { token } = seat
  const code = seat.code.trim().toUpperCase()
  if (history.seat?.code !== code || history.seat.token !== token) history = emptyHistory({ code, token })
  return history
}

export function clearHistory(): void {
  history = emptyHistory()
  tellHistory()
}

/** The loaded pages that connect with the room's table, the oldest first, and the next one to load. */
export function chainOf({ head, pages }: ListHistory): { connected: HistoryPage[]; next: string | null } {
  const connected = new Set<HistoryPage>()
  let next = head
  for (let page = pages.get(head ?? ''); page; page = pages.get(next ?? '')) {
    next = connected.has(page) ? null : page.prev
    connected.add(page)
  }
  return { connected: [...connected].toReversed(), next }
}

export function getHistoryState(): HistoryState {
  const { reports, reportsLoading, reportError, all } = history
  return (state ??= {
    ledger: listState(history.ledger),
    notes: listState(history.notes),
    reports: new Set(reports.keys()),
    reportsLoading: new Set(reportsLoading.keys()),
    reportError,
    all,
  })
}

function listState(list: ListHistory): HistoryListState {
  const { connected, next } = chainOf(list)
  const loaded = connected.reduce((sum, { items }) => sum + items.length, 0)
  return { more: next !== null, loaded, loading: list.loading !== undefined, error: list.error }
}

export function hasUnloadedHistory(): boolean {
  const { deferred, reports } = history
  return historyLists.some((list) => chainOf(history[list]).next !== null) || deferred.some((id) => !reports.has(id))
}
