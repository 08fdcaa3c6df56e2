/*
 * Checks that `latestEntries` picks the newest entries whatever order they come in, and how it
 * treats equal times.
 */
import { expect, test } from 'vitest'
import { latestEntries } from './latest-entries.ts'

test.each([
  ['in the order of writing', [1, 2, 3, 4, 5]],
  ['the newest first', [5, 4, 3, 2, 1]],
  ['as merged from two devices', [4, 1, 5, 3, 2]],
])('of entries %s, the latest come first', (_, times) => {
  expect(
    latestEntries(
      times.map((at) => ({ at })),
      3,
    ).map(({ at }) => at),
  ).toEqual([5, 4, 3])
})

test('what one command wrote stays in its order', () => {
  // From the end, d, c and b each go before their equals; cutting to two leaves b and c.
  const entries = ['a', 'b', 'c', 'd'].map((id) => ({ id, at: id === 'a' ? 1 : 2 }))
  expect(latestEntries(entries, 2).map(({ id }) => id)).toEqual(['b', 'c'])
  expect(latestEntries(entries, 9).map(({ id }) => id)).toEqual(['b', 'c', 'd', 'a'])
})
