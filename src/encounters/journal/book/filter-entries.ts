import type { JournalEntry } from '#model/records/journal/journal-entry.ts'
import { momentWords } from '#platform/format-moment.ts'
import { halfRemembered, plainTextsOf } from '#model/base/search.ts'

export interface EntryFilter {
  query: string
  visibility: 'all' | JournalEntry['visibility']
}

const textsOf = plainTextsOf(({ title, text, at }: JournalEntry) => [title, `${text}\n${momentWords(at)}`] as const)

export function filterEntries(entries: readonly JournalEntry[], { query, visibility }: EntryFilter): JournalEntry[] {
  const shown = entries.filter((entry) => visibility === 'all' || entry.visibility === visibility)
  return halfRemembered(query, (match) => shown.filter((entry) => match(...textsOf(entry)) > 0))
}
