import { byTime, type Entry, historyPages, pageLength } from '#contract/rooms/history-pages.ts'
import type { HistoryHeads, HistoryList } from '#contract/rooms/room-answers.ts'
import { listChange } from '#model/base/list-change.ts'
import { remembered } from '#model/base/remembered.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { RealmConditions } from '#model/records/realm.ts'

/** The newest part of a list, as an answer has it. */
interface Recent<T> {
  list: readonly T[]
  recent: readonly T[]
  /** The newest page that isn't in it, and that page's last entry. */
  head?: { cursor: string; last: T }
}

/** A shorter list is sent whole. */
const mostWhole = 2 * pageLength

/** The pages of earlier entries that answers leave out. */
export function earlierPages<T extends Entry>(list: readonly T[]) {
  return list.length > mostWhole ? historyPages(list).slice(0, -1) : []
}

/** By seat and list, what its last answer had: nearly all changes are at the new end. */
const lastAnswers = remembered((_realm: RealmConditions) => new Map<string, Recent<Entry>>())

/** A seat's view without the lines and messages that its device asks for when somebody wants to see them. */
export function recentView(
  seatId: string,
  view: CampaignTable,
  projection: string,
): { table: CampaignTable; history?: HistoryHeads } {
  const answers = lastAnswers(view.realm)
  const cut = <T extends Entry>(name: HistoryList, list: readonly T[]) => {
    const key = `${seatId} ${name}`
    const next = recentOf(list, answers.get(key) as Recent<T> | undefined)
    answers.set(key, next)
    return next
  }
  const [ledger, notes] = [cut('ledger', view.ledger), cut('notes', view.notes)]
  if (!ledger.head && !notes.head && !view.journal.reports?.length) return { table: view }
  return {
    table: Object.freeze({ ...view, ledger: ledger.recent, notes: notes.recent }),
    history: { projection, ledger: ledger.head?.cursor ?? null, notes: notes.head?.cursor ?? null },
  }
}

function recentOf<T extends Entry>(list: readonly T[], before?: Recent<T>): Recent<T> {
  if (before?.list === list) return before
  if (list.length <= mostWhole) return { list, recent: list }
  const isAfter = (last: T) => (entry: T) => byTime(entry, last) > 0
  if (before?.head) {
    const { added, removed } = listChange(before.list, list)
    const isRecent = isAfter(before.head.last)
    const recent = list.filter(isRecent)
    const isFull = recent.length < pageLength || recent.length >= mostWhole
    if (!isFull && added.every(isRecent) && removed.every(isRecent))
      return { ...before, list, recent: Object.freeze(recent) }
  }
  const page = earlierPages(list).at(-1)
  const last = page?.items.at(-1)
  if (!page || !last) return { list, recent: list }
  return { list, recent: Object.freeze(list.filter(isAfter(last))), head: { cursor: page.cursor, last } }
}
