import { expect, test } from 'vitest'
import { journalEntrySchema } from '#model/records/journal/journal-entry.ts'
import { filterEntries } from './filter-entries.ts'

const page = (month: number) => {
  const at = new Date(2026, month, 7).getTime()
  return journalEntrySchema.parse({
    id: `${month}`,
    at,
    authorId: 'x',
    purseId: '',
    visibility: 'party',
    title: '',
    text: '',
  })
}

test.each([{ month: 'long' }, { month: 'short' }, { weekday: 'long' }] as const)(
  'a page is found by its date as people write it: %o',
  (part) => {
    const [october, november] = [page(9), page(10)]
    const query = new Date(november.at).toLocaleDateString(undefined, part)
    expect(filterEntries([october, november], { query, visibility: 'all' })).toEqual([november])
  },
)
