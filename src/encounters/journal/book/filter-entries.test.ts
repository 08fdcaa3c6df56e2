/*
 * Checks that a journal search finds pages by date, by part of a word and by writer. The searches
 * here all pass visibility 'all', so the query alone decides, and whole lists are compared, so the
 * order of the pages counts too.
 */
import { expect, test } from 'vitest'
import { journalEntrySchema } from '#model/records/journal/journal-entry.ts'
import { purse } from '#model/testing/campaign.ts'
import { filterEntries } from './filter-entries.ts'

/**
 * Months count from 0: page(9) is 7 October and page(10) is 7 November. The date is built in local
 * time, so it stays the 7th in whatever time zone the tests run.
 */
const page = (month: number, text = '') => {
  const at = new Date(2026, month, 7).getTime()
  return journalEntrySchema.parse({
    id: `${month}`,
    at,
    authorId: 'x',
    purseId: '',
    visibility: 'party',
    title: '',
    text,
  })
}

// The empty options give the locale's ordinary full date. A weekday is enough to tell the two
// pages apart, as 7 October 2026 is a Wednesday and 7 November a Saturday.
test.each([{ month: 'long' }, { month: 'short' }, { weekday: 'long' }, {}] as const)(
  'a page is found by its date as people write it: %o',
  (part) => {
    const [october, november] = [page(9), page(10)]
    const query = new Date(november.at).toLocaleDateString(undefined, part)
    expect(filterEntries([october, november], { query, visibility: 'all' })).toEqual([november])
  },
)

test('a page is found by its date as files have it', () => {
  const [october, november] = [page(9), page(10)]
  expect(filterEntries([october, november], { query: '2026-11-07', visibility: 'all' })).toEqual([november])
})

test('a page is found by what somebody remembers of a word in it', () => {
  const [haven, stay] = [page(9, 'We slept at Whitehaven. The Moongate rang.'), page(10, 'You haven’t paid, O king!')]
  const foundBy = (query: string) => filterEntries([haven, stay], { query, visibility: 'all' })
  expect(foundBy('haven')).toEqual([haven, stay])
  expect(foundBy('moon gate')).toEqual([haven])
  // "The king" isn't who is asking, speaking or looking.
  const asked = page(11, 'Asking around')
  expect(filterEntries([asked, stay], { query: 'king', visibility: 'all' })).toEqual([stay])
})

test('a page is found by the character who wrote it, though they have left', () => {
  const [hers, another] = [{ ...page(9, 'I lied.'), purseId: 'ana' }, page(10, 'We danced.')]
  // No purse has the id 'gone', so this page can only be found by the name kept in its own
  // `writer`.
  const left = { ...page(8, 'I lied, too.'), purseId: 'gone', writer: 'Anaïs' }
  expect(filterEntries([left, hers, another], { query: 'ana lied', visibility: 'all' }, [purse()])).toEqual([
    left,
    hers,
  ])
})
