import { hashText } from '#model/base/canonical-hash.ts'
import { byCodeUnit } from '#model/base/text.ts'
import { newestLines } from '#model/records/ledger/newest-lines.ts'

/** How many lines or messages a page of earlier history has. */
export const pageLength = newestLines

/** A line of the ledger, or a message. */
export interface Entry {
  id: string
  at: number
}

/** A part of a list from its oldest entry on. Its cursor tells its content and that of all pages before it. */
export interface HistoryPage<T extends Entry = Entry> {
  cursor: string
  /** The cursor of the next older page. */
  prev: string | null
  hash: string
  items: readonly T[]
}

export function byTime(a: Entry, b: Entry): number {
  return a.at - b.at || byCodeUnit(a.id, b.id)
}

/**
 * Cuts a list into pages, the oldest entries first; what doesn't fill a page is left over. Room and device cut alike, so
 * that a device knows which pages it has.
 */
export function historyPages<T extends Entry>(list: readonly T[]): HistoryPage<T>[] {
  const sorted = list.toSorted(byTime)
  const pages: HistoryPage<T>[] = []
  for (let end = pageLength; end <= sorted.length; end += pageLength) {
    const prev = pages.at(-1)?.cursor ?? null
    const items = sorted.slice(end - pageLength, end)
    const hash = hashText(JSON.stringify(items))
    pages.push({ cursor: hashText(`${prev} ${hash}`), prev, hash, items })
  }
  return pages
}
