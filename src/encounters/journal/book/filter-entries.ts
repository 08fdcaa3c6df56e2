import { remembered } from '#model/base/remembered.ts'
import type { JournalEntry } from '#model/records/journal/journal-entry.ts'

export interface EntryFilter {
  query: string
  visibility: 'all' | JournalEntry['visibility']
}

const moment = new Intl.DateTimeFormat(undefined, {
  year: 'numeric',
  month: 'numeric',
  day: 'numeric',
  hour: 'numeric',
  minute: '2-digit',
})

export const entryTime = (at: number) => moment.format(at)

const searchText = remembered(({ title, text, at }: JournalEntry) =>
  [title, text, entryTime(at)].join(' ').toLowerCase(),
)

export function filterEntries(entries: readonly JournalEntry[], { query, visibility }: EntryFilter): JournalEntry[] {
  const wanted = query.trim().toLowerCase()
  return entries.filter(
    (entry) =>
      (visibility === 'all' || entry.visibility === visibility) && (!wanted || searchText(entry).includes(wanted)),
  )
}
