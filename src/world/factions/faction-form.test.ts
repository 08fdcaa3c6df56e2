/*
 * Checks how a faction's form turns into a faction and back, and how two drafts merge. The helper
 * saved runs the whole way: stored faction to draft, some fields replaced, then validation against
 * a small campaign.
 */
import { expect, test } from 'vitest'
import { mergeUnlessClashing } from '#model/base/merge-changes.ts'
import { faction } from '#model/testing/campaign.ts'
import { factionFormDraft, type FactionFormDraft, validateFactionForm } from './faction-form.ts'

/**
 * The whole campaign for these tests. Ids such as gone and sunk are left out of it on purpose, to
 * stand for what was removed.
 */
const known = { shopIds: new Set(['shop', 'smith']), locationIds: new Set(['port']) }
const saved = (fields: Partial<FactionFormDraft>, stored = faction()) =>
  validateFactionForm({ ...factionFormDraft(stored), ...fields }, known)

/**
 * Places count from 0, so 4 is Liked and 6 is Idolized. The first tier's start can't be tested
 * this way, as validation never reads it.
 */
const tier = (place: number, change: object) =>
  factionFormDraft(null).tiers.map((one, index) => (index === place ? { ...one, ...change } : one))
/**
 * Uses a shop that is known. Prices of an unknown one are dropped before they are checked, and 501
 * would go through.
 */
const ownPrice = (percent: string) => [{ id: 'shop', percents: { liked: percent } }]

// Each case spoils one field of a draft that is otherwise valid, so the sentence can only come
// from that field.
test.each<[string, Partial<FactionFormDraft>, string]>([
  ['without a name', { name: ' ' }, 'Name the faction.'],
  ['with too high a rate', { favorRatePercent: '1001' }, 'Choose a Favor rate from 0 to 1,000%.'],
  ['with a part of a percent', { favorRatePercent: '12.5' }, 'Choose a Favor rate from 0 to 1,000%.'],
  ['with a nameless tier', { tiers: tier(3, { name: '' }) }, 'Name every tier.'],
  ['with a start out of reach', { tiers: tier(6, { min: '1001' }) }, 'Idolized: choose a start from −1000 to 1000.'],
  ['with a price too low', { tiers: tier(4, { percent: '-91' }) }, 'Liked: choose a price change from −90% to +500%.'],
  ['with two tiers at one start', { tiers: tier(2, { min: '-600' }) }, 'Each tier starts above the one before it.'],
  // A blank start is nought, above the next one here.
  ['with a start left blank', { tiers: tier(1, { min: '' }) }, 'Each tier starts above the one before it.'],
  ['with a shop too dear', { overrides: ownPrice('501') }, 'Shop prices run from −90% to +500%.'],
])('a faction %s is told what it lacks', (_, fields, sentence) => expect(saved(fields)).toBe(sentence))

test('a faction that isn’t changed stays as it is, and blank prices of a shop are dropped', () => {
  const stored = faction({ note: 'Old friends', shopPriceByTier: { shop: { liked: -30, neutral: 0 } } })
  // Validation returns neither id, standing nor revision, so they are taken off before comparing.
  // The neutral price of 0 has to survive: only a blank means that the shop follows the tiers.
  const { id: _, standing: _s, revision: _r, ...fields } = stored
  expect(saved({}, stored)).toEqual(fields)
  expect(saved({ overrides: ownPrice(' ') }, stored)).not.toHaveProperty('shopPriceByTier')
  // As it is copied from the screen, and as it is typed.
  for (const typed of ['−20', '-20'])
    expect(saved({ overrides: ownPrice(typed) })).toMatchObject({ shopPriceByTier: { shop: { liked: -20 } } })
})

test('what two devices tick and set for different shops counts on both', () => {
  const base = factionFormDraft(faction({ controls: { shopIds: ['shop'], locationIds: [] } }))
  const mine = { ...base, shops: [...base.shops, { id: 'smith' }], overrides: ownPrice('3') }
  // Unticks shop and ticks inn, while the other side adds smith. The merge has to keep the removal
  // too: toMatchObject wants arrays of equal length, so a leftover shop would fail.
  const theirs = { ...base, shops: [{ id: 'inn' }], overrides: [{ id: 'inn', percents: { liked: '9' } }] }
  expect(mergeUnlessClashing(base, mine, theirs)).toMatchObject({
    shops: [{ id: 'inn' }, { id: 'smith' }],
    overrides: [{ id: 'inn' }, { id: 'shop' }],
  })
})

test('shops and places that are gone are left out, whatever they charged', () => {
  const controls = { shopIds: ['gone', 'smith'], locationIds: ['sunk', 'port'] }
  // The price belongs only to the removed shop. Once it is dropped no prices are left, and the
  // whole field has to be missing, not empty.
  const stored = faction({ controls, shopPriceByTier: { gone: { liked: 5 } } })
  const after = saved({}, stored)
  expect(after).toMatchObject({ controls: { shopIds: ['smith'], locationIds: ['port'] } })
  expect(after).not.toHaveProperty('shopPriceByTier')
})
