import { expect, test } from 'vitest'
import {
  booksSearch,
  charactersSearch,
  featureSearch,
  homeSearch,
  mapsSearch,
  parseSearch,
  partySearch,
  shopSearch,
  stringifySearch,
} from './route-search.ts'

type Reader = (search: never) => object
const long = 'x'.repeat(300)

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
  expect(read(parseSearch(search) as never)).toEqual(expected)
})

test('what was dropped is named, or the router would take it from the address', () => {
  expect(Object.keys(charactersSearch({ id: long } as never))).toEqual(['id'])
})

test('an address carries texts as they are', () => {
  const search = stringifySearch({ from: '/party?section=funds', code: '007', quest: undefined, q: '' })
  expect(search).toBe('?from=%2Fparty%3Fsection%3Dfunds&code=007')
  expect(parseSearch(search)).toEqual({ from: '/party?section=funds', code: '007' })
})
