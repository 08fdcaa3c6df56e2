import { remembered } from '#model/base/remembered.ts'
import type { JournalEntry } from '#model/records/journal/journal-entry.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { plainText } from '#model/base/plain-text.ts'

export interface EntryFilter {
  query: string
  visibility: 'all' | JournalEntry['visibility']
}

const searchText = remembered(({ title, text, at }: JournalEntry) =>
  plainText([title, text, formatMoment(at)].join(' ')),
)

export function filterEntries(entries: readonly JournalEntry[], { query, visibility }: EntryFilter): JournalEntry[] {
  const wanted = plainText(query.trim())
  return entries.filter(
    (entry) =>
      (visibility === 'all' || entry.visibility === visibility) && (!wanted || searchText(entry).includes(wanted)),
  )
}
