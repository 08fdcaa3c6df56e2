/*
 * Checks the pure functions behind links: which return paths are kept, what a link carries as its
 * way back, what a screen is called, and where the maps and the journal's anchors lead. Most cases
 * are tables of input and expected output that depend on nothing else. The exit path of the maps
 * is the exception, since it lives in a module variable that keeps its value between calls.
 */
import { describe, expect, test } from 'vitest'
import { safeReturnPath, withReturnParam } from './app-paths.ts'
import { journalEntryHref, parseJournalAnchor } from './journal-anchors.ts'
import { mapExitPath, recordExitPath } from './map-exit-path.ts'
import { pageTitle } from './page-title.ts'

// The last row is exactly 600 characters long: 9 for "/party?q=" and 591 for the rest. With one
// more "a" it stands among the refused ones below.
describe('the way back', () => {
  test.each([
    '/',
    '/?view=overview',
    '/party?section=funds',
    '/shop/a1#stock',
    '/features/quests#done',
    `/party?q=${'a'.repeat(591)}`,
  ])('%s is kept', (path) => expect(safeReturnPath(path)).toBe(path))

  // A URL parser reads a backslash as a slash and drops a tab, so both spellings with them would
  // lead to another host, just as "//" does.
  test.each([
    '',
    7,
    '//evil.example/party',
    '/\\evil.example',
    'https://evil.example/party',
    '/\t/evil.example',
    '/privacy',
    '/features/',
    '/features/constructor',
    '/party/',
    '/shop/a/b',
    `/party?q=${'a'.repeat(592)}`,
  ])('%s becomes home', (path) => expect(safeReturnPath(path)).toBe('/?view=home'))

  test('it never nests, nor carries a second pane', () => {
    expect(safeReturnPath('/party?from=%2Fmaps&beside=%2Fbooks&section=pool&from=x')).toBe('/party?section=pool')
  })

  // A way back that the link or the current screen already has is handed on instead of being
  // wrapped in a new one, and a link within the same screen adds none of its own.
  test.each([
    ['/features/bank', '/party?section=funds', true, '?from=%2Fparty%3Fsection%3Dfunds'],
    ['/features/bank?from=%2Fmaps', '/party', true, '?from=%2Fmaps'],
    ['/features/bank', '/party', false, ''],
    ['/features/unheard-of', '/party', true, ''],
    ['/features/bank?loan=a', '/features/bank?from=%2Fparty', true, '?loan=a&from=%2Fparty'],
    ['/features/bank?loan=a', '/features/bank', true, '?loan=a'],
    ['?section=pool', '/party?section=funds', true, '?section=pool'],
  ])('%s from %s (%s) carries "%s"', (href, current, addReturn, search) =>
    expect(withReturnParam(href, current, addReturn).search).toBe(search),
  )
})

test.each([
  ['/', 'Desk', 'Home'],
  ['/?view=sheet', 'Desk', 'Character'],
  ['/?view=constructor', 'Desk', 'Home'],
  ['/features/quests', 'Quests', 'Quest log'],
  ['/party', 'Party', 'Party & inventory'],
  ['/shop/a1', 'Shop', 'Shop'],
  ['/nowhere', 'Home', 'Home'],
])('%s is called %s, or %s for players', (path, dm, player) => {
  expect([pageTitle(path, true), pageTitle(path, false)]).toEqual([dm, player])
})

// The order of the calls matters: the first record is ignored because it is the maps themselves,
// and the last one puts the shared exit path back to home for whatever runs next.
test('maps lead back to the last screen that was none', () => {
  recordExitPath('/maps', '/maps?map=vale')
  expect(mapExitPath()).toBe('/?view=home')
  recordExitPath('/party', '/party?section=funds&beside=%2Fmarket')
  recordExitPath('/maps', '/maps')
  expect(mapExitPath()).toBe('/party?section=funds')
  recordExitPath('/', '/?view=home')
})

test('the journal finds what its addresses point to', () => {
  const { hash } = new URL(journalEntryHref('a b#c'), 'https://site.example')
  expect(parseJournalAnchor(hash)).toEqual({ kind: 'entry', id: 'a b#c' })
  expect(parseJournalAnchor('journal-session-s1')).toEqual({ kind: 'session', id: 's1' })
  // In turn: no anchor, no id after the prefix, an escape that makes decodeURIComponent throw, and
  // an id of 151 characters where 150 are allowed.
  for (const hash of ['', '#journal-session-', '#journal-entry-%zz', `#journal-entry-${'a'.repeat(151)}`]) {
    expect(parseJournalAnchor(hash)).toBeUndefined()
  }
})
