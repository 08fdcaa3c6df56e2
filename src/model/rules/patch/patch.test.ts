/*
 * Pins how a difference between two campaigns becomes a patch: which journal paths are reported,
 * which change ids parse back into paths, and which records diffToPatch lists. The fixtures sit on
 * either side of the length at which a value stops travelling whole, so their sizes matter as much
 * as their contents. The last test feeds a change of the whole journal through splitJournalPatch
 * and expects the same path ids that the diff itself writes.
 */
import { describe, expect, test } from 'vitest'
import { campaign, holding, purse } from '../../testing/campaign.ts'
import { diffToPatch, splitJournalPatch } from './diff-to-patch.ts'
import { journalChangeId, parseJournalPath } from './journal-path.ts'
import { journalPathDiff } from './journal-path-diff.ts'

/**
 * Ten events of 500 characters pass the limit of 4096, so the list is compared by id, while a
 * single event stays below it and travels whole. Fewer or shorter events would turn the expected
 * paths into plain ["events"].
 */
const long = 'x'.repeat(500)
const events = (...ids: string[]) => ids.map((id) => ({ id, summary: long }))
const many = ['a', 'b', 'c', 'd', 'e', 'f', 'g', 'h', 'i', 'j']

describe('the difference of two journals', () => {
  test.each([
    [
      'a small section travels whole',
      { finance: { day: 1, name: 'x' } },
      { finance: { day: 2, name: 'x' } },
      ['["finance"]'],
    ],
    [
      'a new record at the end of a long list',
      { events: events(...many) },
      { events: events(...many, 'k') },
      ['["events",{"id":"k"}]'],
    ],
    [
      'a removed and a changed one',
      { events: events(...many) },
      { events: events(...many.slice(1)).with(3, { id: 'e', summary: 'short' }) },
      ['["events",{"id":"a"}]', '["events",{"id":"e"}]'],
    ],
    [
      'another order travels as the whole list',
      { events: events(...many) },
      { events: events('b', 'a', ...many.slice(2)) },
      ['["events"]'],
    ],
    [
      'a new record between old ones does too',
      { events: events(...many) },
      { events: events('new', ...many) },
      ['["events"]'],
    ],
    [
      'deep inside a large record',
      { world: { maps: [{ id: 'm', fog: long.repeat(9), name: 'Old' }] } },
      { world: { maps: [{ id: 'm', fog: long.repeat(9), name: 'New' }] } },
      ['["world","maps",{"id":"m"},"name"]'],
    ],
    ['a section that is new, and one that is gone', { a: 1 }, { b: 2 }, ['["a"]', '["b"]']],
    ['only the order of keys', { a: { x: 1, y: 2 } }, { a: { y: 2, x: 1 } }, []],
  ])('%s', (_, before, after, paths) => {
    expect(journalPathDiff(before, after).map((change) => JSON.stringify(change.path))).toEqual(paths)
  })
})

// The list of 13 steps is one more than a path may have. A record step with a second key is
// refused as well, so the id of a change has one spelling and survives the round trip below.
test.each([
  ['journal:["events",{"id":"a"}]', ['events', { id: 'a' }]],
  ['journal:[]', undefined],
  ['journal:["__proto__"]', undefined],
  ['journal:["events",{"id":"a","x":1}]', undefined],
  [`journal:${JSON.stringify(Array.from({ length: 13 }, () => 'a'))}`, undefined],
  ['journal:{', undefined],
  ['events', undefined],
])('the path of %s', (changeId, path) => {
  expect(parseJournalPath(changeId)).toEqual(path)
  if (path) expect(journalChangeId(path)).toBe(changeId)
})

test('a patch holds exactly the records that differ, store by store', () => {
  const before = campaign({ purses: [purse(), purse({ id: 'ben' })], holdings: [holding()] })
  const after = { ...before, purses: [before.purses[0] ?? purse(), purse({ id: 'cleo' })], holdings: [] }
  // Old keys come before new ones within a store, hence ben, who is gone, before cleo, who is new.
  // The purse that both versions share is left out.
  expect(diffToPatch(before, after).changes.map(({ store, id }) => `${store} ${id}`)).toEqual([
    'purses ben',
    'purses cleo',
    'holdings rope',
  ])
  // A clone shares no object with its source, so this passes by comparing contents and not by the
  // shortcut for identical lists.
  expect(diffToPatch(before, structuredClone(before)).changes).toEqual([])
})

test('a change of the whole journal is cut into its paths, at its place', () => {
  const other = { store: 'realm', id: 'realm', before: null, after: null } as const
  const whole = {
    store: 'journal',
    id: 'journal',
    before: null,
    after: { ...campaign().journal, blackMarketMarkup: 'percentages' },
  } as const
  const command = { kind: 'patch', changes: [whole, other] }
  // A before of null is read as an empty journal, so the one field that differs from it remains.
  // The paths take the place of the whole change, ahead of the realm.
  expect(splitJournalPatch(command).changes.map((change) => change.id)).toEqual([
    'journal:["blackMarketMarkup"]',
    'realm',
  ])
  // Without a whole journal change the very same command object comes back, not a copy.
  const small = { kind: 'patch', changes: [other] }
  expect(splitJournalPatch(small)).toBe(small)
})
