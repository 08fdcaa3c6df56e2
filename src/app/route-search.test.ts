/*
 * Checks that addresses are read into the parameters each screen accepts, and written back without
 * changing texts. Most cases run a raw query through `parseSearch` and then the screen's reader,
 * the way round that a real address takes.
 */
import { expect, test } from 'vitest'
import { paletteEntries } from '#shell/palette/palette-entries.ts'
import { defaultSeat } from '#storage/device/seat.ts'
import {
  booksSearch,
  charactersSearch,
  encountersSearch,
  featureSearch,
  homeSearch,
  mapsSearch,
  parseSearch,
  partySearch,
  shopSearch,
  stringifySearch,
} from './route-search.ts'

/**
 * With `never` as its parameter, readers of different search types all fit one table.
 */
type Reader = (search: never) => object
/**
 * Longer than every limit tried below: 256 for a character, 150 and 170 for a map.
 */
const long = 'x'.repeat(300)

// An id that is too long is dropped whole, since a part of it would name something else; map
// parameters are cut instead.
test.each<[string, Reader, string, object]>([
  ['home', homeSearch, 'view=overview&customize=1', { view: 'overview', customize: '1' }],
  ['home, mistyped', homeSearch, 'view=desk&customize=2', { view: 'home' }],
  ['party', partySearch, 'preview=1&action=sell&section=loot&period=p1', { preview: '1', action: '', period: 'p1' }],
  ['a character', charactersSearch, `id=${long.slice(0, 256)}`, { id: long.slice(0, 256) }],
  ['a character that can’t be', charactersSearch, `id=${long}`, {}],
  ['a map', mapsSearch, `map=${long}&place=${long}`, { map: long.slice(0, 150), place: long.slice(0, 170) }],
  ['a shop', shopSearch, 'sell=', {}],
  ['books', booksSearch, '', { q: '' }],
  ['books by number', booksSearch, 'q=007', { q: '007' }],
  ['a code of digits', featureSearch, 'code=1e5&hours=24', { code: '1e5', hours: '24', from: '/?view=home' }],
  ['hours that no day has', featureSearch, 'hours=25&from=//evil.example', { from: '/?view=home' }],
  ['hours with a zero', featureSearch, 'hours=07&from=/party', { from: '/party' }],
])('%s', (_, read, search, expected) => {
  // `toEqual` takes a key that is undefined for a missing one, so dropped parameters needn't be
  // listed.
  expect(read(parseSearch(search) as never)).toEqual(expected)
})

test.each(['dm', 'player'] as const)('what the search of a %s leads to opens there', (role) => {
  const readers: Partial<Record<string, Reader>> = {
    '/': homeSearch,
    '/party': partySearch,
    '/encounters': encountersSearch,
    '/features/time': featureSearch,
    '/features/quests': featureSearch,
  }
  for (const { href } of paletteEntries(undefined, { ...defaultSeat, role })) {
    const { pathname, search } = new URL(href, 'https://table.example')
    const asked = parseSearch(search)
    // Every parameter of the link must survive its reader unchanged. A path without a reader here
    // is compared with itself and passes.
    expect(readers[pathname]?.(asked as never) ?? asked, href).toMatchObject(asked)
  }
})

test('what was dropped is named, or the router would take it from the address', () => {
  // Looks at the keys, because `toEqual` couldn't tell an undefined id from none.
  expect(Object.keys(charactersSearch({ id: long } as never))).toEqual(['id'])
})

test('an address carries texts as they are', () => {
  const search = stringifySearch({ from: '/party?section=funds', code: '007', quest: undefined, q: '' })
  expect(search).toBe('?from=%2Fparty%3Fsection%3Dfunds&code=007')
  expect(parseSearch(search)).toEqual({ from: '/party?section=funds', code: '007' })
})
