import type { HistoryPage } from '#contract/rooms/history-pages.ts'
import type { HistoryList, SeatCredential } from '#contract/rooms/room-answers.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import { createListeners } from '#platform/listeners.ts'

/*
 * A room sends the newest lines and messages of a campaign, and of its ended sessions the names. What lies longer back is
 * fetched when somebody wants it, and kept here for as long as this window has its seat.
 */

export const historyLists = ['ledger', 'notes'] as const

interface HistoryListState {
  /** The room has older ones than this window. */
  more: boolean
  loaded: number
  loading: boolean
  error: string | null
}

/** The ended sessions of a campaign that went online a while ago, on their way to the room. */
export interface Arriving {
  done: number
  total: number
  /** Whether this device has those that are missing. */
  isHere: boolean
  error: string | null
}

export interface HistoryState extends Readonly<Record<HistoryList, HistoryListState>> {
  /** The ids of ended sessions that are loaded, and of those that load. */
  reports: ReadonlySet<string>
  reportsLoading: ReadonlySet<string>
  reportError: string | null
  /** How far the whole history is loaded, while it is. */
  all: { done: number; total: number } | null
  /** Null once the room has every session. */
  arriving: Arriving | null
  awaited: ReadonlySet<string>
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
  /** The ended sessions that the room itself still waits for; how many there are in all. */
  awaited: readonly string[]
  sessions: number
  /** Those that it doesn't have, also where it waits for them no longer. */
  lacking: readonly Pick<CampaignReport, 'id' | 'at'>[]
  /** Why sending them failed. */
  sendError: string | null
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
  awaited: [],
  sessions: 0,
  lacking: [],
  sendError: null,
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
    arriving: arrivingNow(),
    awaited: new Set(history.awaited),
  })
}

function arrivingNow(): Arriving | null {
  const { awaited, sessions: total, sendError: error } = history
  if (awaited.length === 0) return null
  return { done: total - awaited.length, total, isHere: !awaitsOtherDevice(), error }
}

function listState(list: ListHistory): HistoryListState {
  const { connected, next } = chainOf(list)
  const loaded = connected.reduce((sum, { items }) => sum + items.length, 0)
  return { more: next !== null, loaded, loading: list.loading !== undefined, error: list.error }
}

/** Whether the room has more than this window. */
export function hasLoadableHistory(): boolean {
  return historyLists.some((list) => chainOf(history[list]).next !== null) || loadableReports().length > 0
}

/** The ended sessions that can be loaded: what the room still waits for can't. */
export function loadableReports(): string[] {
  const { deferred, awaited, reports } = history
  return deferred.filter((id) => !reports.has(id) && !awaited.includes(id))
}

/** Whether ended sessions are still on their way from another device. */
export function awaitsOtherDevice(): boolean {
  return history.awaited.some((id) => !history.reports.has(id))
}

export function hasUnloadedHistory(): boolean {
  return hasLoadableHistory() || awaitsOtherDevice()
}
