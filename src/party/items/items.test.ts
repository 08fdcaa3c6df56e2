/*
 * Checks how the forms for a held item and for a cover read back into records, and what the
 * attunement choice says to a fund, a player and the DM. The editor cases go through one round
 * trip: a holding becomes a form, the typed fields are laid over it, and the reader answers with
 * either a holding or a sentence of refusal.
 */
import { describe, expect, test } from 'vitest'
import type { Holding } from '#model/records/items/holding.ts'
import { holding, purse } from '#model/testing/campaign.ts'
import { coverForm, readCoverForm } from './cover-form.ts'
import { attunementChoice } from './item-actions.ts'
import { type ItemForm, itemForm, readItemForm } from './item-form.ts'

const wand = holding({ uses: { current: 4, max: 5, whenEmpty: 'keep' } })
/**
 * The form needs a category, so an item without one is opened under its kind. A string in return
 * is a refusal; anything else is the item as it would be saved.
 */
const edit = (item: Holding, typed: Partial<ItemForm>) =>
  readItemForm(item, { ...itemForm(item, item.category ?? item.kind), ...typed })

describe('the item editor', () => {
  test('changes nothing by being opened', () => {
    // The second item has a category and a condition on its attunement, and both must survive a
    // trip in which nothing is typed.
    for (const item of [wand, holding({ category: 'general', requiresAttunement: 'Requires attunement: by a wizard' })])
      expect(edit(item, {})).toEqual(item)
  })

  test.each<[Partial<ItemForm>, string]>([
    [{ name: ' ' }, 'Enter a name.'],
    [{ weight: '2 lb' }, 'Enter a weight from 0 to 9,999, or leave it empty.'],
    [{ details: { uses: { current: 4, max: 1001, whenEmpty: 'keep' } } }, 'Enter maximum uses from 1 to 1000.'],
    [{ details: { uses: { current: 0, max: 0, whenEmpty: 'keep' } } }, 'Enter maximum uses from 1 to 1000.'],
    [{ details: { uses: { current: 6, max: 5, whenEmpty: 'keep' } } }, 'Enter uses left from 0 to 5.'],
  ])('refuses %o', (typed, sentence) => expect(edit(wand, typed)).toBe(sentence))

  test('weighs an item, and takes the weight back', () => {
    const weighed = edit(wand, { weight: '1.5' })
    expect(weighed).toEqual({ ...wand, weight: 1.5 })
    // Emptying the field takes the weight away again instead of saving a zero, so the wand equals
    // the one it began as.
    expect(edit(weighed as Holding, { weight: '' })).toEqual(wand)
  })

  test('keeps the stored category when only the kind is typed', () =>
    expect(edit(holding({ category: 'jewels' }), { category: 'item' })).toHaveProperty('category', 'jewels'))
})

test('a cover reads back as it was typed, and without a value nobody can sell the item', () => {
  // The amount is counted in copper: 2 gp are 200 and 5 sp are 50, which makes 250. The spaces
  // around the name are dropped.
  const cover = readCoverForm({ ...coverForm(undefined), name: ' Stick ', value: '2 gp 5 sp', weight: '1.5' })
  expect(cover).toEqual({ name: 'Stick', value: 250, weight: 1.5 })
  expect(readCoverForm(coverForm({ name: 'Stick', value: 250 }))).toEqual({ name: 'Stick', value: 250 })
  expect(readCoverForm({ ...coverForm({ name: 'Stick' }), value: '3 pq' })).toMatch('Enter a valid amount')
})

// A limit of 0 is reached with nothing attuned, hence 0/0. The same purse stops a player but not
// the DM.
test.each([
  ['a fund', purse({ kind: 'party' }), false, 'Give it to a character first'],
  ['a player at the limit', purse({ attunementLimit: 0 }), false, 'Attuned 0/0: end one first or ask the DM'],
  ['the DM at the limit', purse({ attunementLimit: 0 }), true, undefined],
])('what %s is told about attuning', (_, owner, isDm, reason) => {
  const ring = holding({ requiresAttunement: 'Requires attunement' })
  expect(attunementChoice(ring, { purse: owner, holdings: [ring], isDm })?.disabledReason).toBe(reason)
})
