/*
 * Checks how goods are stacked, grouped and laid out as lines, and that a search finds a covered
 * item by either name. The cases share two purses, a `categoryOf` and one torch, so that single
 * traits can be varied against it.
 */
import { describe, expect, test } from 'vitest'
import type { Holding } from '#model/records/items/holding.ts'
import { holding, purse } from '#model/testing/campaign.ts'
import { groupInventory, heldBy, inventoryRows } from './inventory-groups.ts'
import { everything, passes } from './inventory-filters.tsx'

/**
 * The first purse keeps the helper's defaults; the expected lines rely on its name, Ana, and on
 * `holding()` belonging to it.
 */
const purses = [purse(), purse({ id: 'ben', name: 'Ben' })]
const categoryOf = ({ category = 'general' }: Holding) => category
const torch = holding({ id: 'torch', name: 'Torch', uses: { current: 2, max: 3, whenEmpty: 'keep' } })

describe('beside a torch', () => {
  // The number is the count of stacks expected: 1 if the two join, 2 if they stay apart. The first
  // case shows that case, outer spaces and quantity do not matter.
  test.each<[number, Partial<Holding>]>([
    [1, { name: ' TORCH ', category: 'General', quantity: 4 }],
    [2, { purseId: 'ben' }],
    [2, { unitCopper: 99 }],
    [2, { category: 'oil' }],
    [2, { equipped: true }],
    [2, { attuned: true }],
    [2, { pool: { at: 1, source: 'dm' } }],
    [2, { custody: { kind: 'property', propertyId: 'mill' } }],
    [2, { reservedFor: 'wall' }],
    [2, { unidentified: { name: 'Stick' } }],
    [2, { uses: { current: 1, max: 3, whenEmpty: 'keep' } }],
  ])('%i stacks with %o', (count, fields) => {
    const other = { ...torch, id: 'other', ...fields }
    // The purse parts stacks in both groupings: Ben's torch shares a category group with the
    // other, yet not a stack.
    const stacks = (by: 'holder' | 'category') =>
      groupInventory([torch, other], { purses, by, categoryOf }).flatMap((group) => group.stacks)
    expect([stacks('holder').length, stacks('category').length]).toEqual([count, count])
  })
})

test('the list has a line for each stack, and the entries of an unfolded one', () => {
  const goods = [
    holding({ id: 'axe', name: 'Axe', purseId: 'ben', quantity: 2 }),
    { ...torch, id: 'second', quantity: 3 },
    torch,
    holding({ id: 'gone', purseId: 'cleo' }),
    holding({ id: 'bow', name: 'Bow' }),
  ]
  // `heldBy` drops "gone", as no purse here has the id "cleo".
  const groups = groupInventory(heldBy(purses, goods), { purses, by: 'holder', categoryOf })
  const lines = (unfolded: string[]) =>
    inventoryRows(groups, new Set(unfolded)).map((row) => {
      if ('group' in row) return `${row.group.label} ${row.group.quantity} for ${row.group.copper}`
      return 'stack' in row ? `${row.stack.holdings.length} entries` : row.holding.id
    })
  // Ana has 1 bow and 3 + 1 torches, so 5 at 100 each. Groups follow the order of the purses, so
  // Ana leads although "Axe" sorts first.
  expect(lines([])).toEqual(['Ana 5 for 500', 'bow', '2 entries', 'Ben 2 for 200', 'axe'])
  // One id is enough to unfold the stack, and both of its entries follow.
  expect(lines(['second']).slice(2, 5)).toEqual(['2 entries', 'second', 'torch'])
})

test('the DM finds what is covered by its true name and by the one that players know', () => {
  const ring = holding({ name: 'Ring of wishes', unidentified: { name: 'Dull ring' } })
  // `everything` narrows nothing, so only the search decides and `categoryOf` is not called.
  const found = ['wishes', 'dull', 'gold'].map((search) =>
    passes({ ...everything, search, by: 'holder' }, () => '')(ring),
  )
  expect(found).toEqual([true, true, false])
})
