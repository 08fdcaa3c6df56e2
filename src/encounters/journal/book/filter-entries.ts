import { remembered } from '#model/base/remembered.ts'
import type { JournalEntry } from '#model/records/journal/journal-entry.ts'
import { formatMoment } from '#platform/format-moment.ts'

export interface EntryFilter {
  query: string
  visibility: 'all' | JournalEntry['visibility']
}

const searchText = remembered(({ title, text, at }: JournalEntry) =>
  [title, text, formatMoment(at)].join(' ').toLowerCase(),
)

export function filterEntries(entries: readonly JournalEntry[], { query, visibility }: EntryFilter): JournalEntry[] {
  const wanted = query.trim().toLowerCase()
  return entries.filter(
    (entry) =>
      (visibility === 'all' || entry.visibility === visibility) && (!wanted || searchText(entry).includes(wanted)),
  )
}
