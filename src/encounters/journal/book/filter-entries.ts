/*
 * Narrows the journal to pages with the wanted visibility that also match a query. Visibility is
 * settled first, and halfRemembered then receives a callback that filters the rest with the
 * matcher it passes in.
 */
import type { JournalEntry } from '#model/records/journal/journal-entry.ts'
import { momentWords } from '#platform/format-moment.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { halfRemembered, plainText, plainTextsOf } from '#model/base/search.ts'

export interface EntryFilter {
  query: string
  visibility: 'all' | JournalEntry['visibility']
}

/**
 * The moment's words are joined to the text, so that a date is searched like anything written.
 */
const textsOf = plainTextsOf(({ title, text, at }: JournalEntry) => [title, `${text}\n${momentWords(at)}`] as const)

/** A page is found by whose it is, too: of a diary, each has a title of its own. */
export function filterEntries(
  entries: readonly JournalEntry[],
  { query, visibility }: EntryFilter,
  purses: readonly Purse[] = [],
): JournalEntry[] {
  const shown = entries.filter((entry) => visibility === 'all' || entry.visibility === visibility)
  // A purse's present name goes before the `writer` kept in the entry.
  const writers = new Map(purses.map(({ id, name }) => [id, plainText(name)]))
  return halfRemembered(query, (match) =>
    shown.filter((entry) => {
      const [title, text] = textsOf(entry)
      return match(title, text, writers.get(entry.purseId) ?? plainText(entry.writer ?? '')) > 0
    }),
  )
}
