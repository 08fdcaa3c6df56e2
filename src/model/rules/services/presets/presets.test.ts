/*
 * Checks the price lists from three sides: that the campaign check accepts what they produce, that
 * names, prices, approvals and working days match a written table, and that applying a list keeps
 * what was edited. Providers are made through the same constructor that the presets use, so
 * defaults and filling are covered together. The last test covers the keys of hand-made offers.
 */
import { describe, expect, test } from 'vitest'
import { assertCampaign } from '../../../checks/assert-campaign.ts'
import { providerPresets, serviceProviderKinds } from '../../../records/places/service-kinds.ts'
import type { ServiceProvider } from '../../../records/places/service-provider.ts'
import { serviceOffer, serviceTown } from '../../../testing/services.ts'
import { applyServicePreset, newServiceProvider } from './apply-preset.ts'
import { newServiceOffer } from './new-offer.ts'
import { presetOffers } from './preset-offers.ts'

const shop = { id: 'shop', name: 'The Gull' }
/**
 * Shortens the cases to a kind and the fields that matter. Without a preset in the fields, the
 * constructor's default list applies.
 */
const made = (kind: ServiceProvider['kind'], fields: Partial<Parameters<typeof newServiceProvider>[0]> = {}) =>
  newServiceProvider({ id: 'new', kind, npcId: 'mira', shop, ...fields })

test('the campaign accepts what every price list gives, and every offer that the DM adds', () => {
  for (const kind of serviceProviderKinds) {
    for (const preset of providerPresets) {
      // The specialty changes the outcome for workshops alone, so other kinds run once per list.
      // Undefined covers a workshop that begins without offers.
      for (const specialty of kind === 'workshop' ? ['Scribe', 'Alchemist', 'Tailor', undefined] : [undefined]) {
        const provider = made(kind, { preset, specialty })
        // A provider with a link is checked with no offers at all; the others also get one new
        // hand-made offer, so its default shape has to pass as well.
        const offers = provider.link ? [] : [...provider.offers, newServiceOffer(kind, provider.offers)]
        expect(() => assertCampaign(serviceTown({ providers: [{ ...provider, offers }] }))).not.toThrow()
      }
    }
  }
})

test.each([
  [
    'temple',
    'srd-5.2.1',
    'Cure Wounds 5000, Lesser Restoration 20000, Remove Curse 30000, Revivify 30000, (Greater Restoration 200000), Raise Dead 200000, Resurrection 2000000, (Identify 5000)',
  ],
  [
    'temple',
    'srd-5.1',
    'Cure Wounds 5000, Lesser Restoration 5000, (Remove Curse 0), (Revivify 0), (Greater Restoration 0), (Raise Dead 0), (Resurrection 0), (Identify 5000)',
  ],
  [
    'Scribe',
    'srd-5.1',
    '(Scroll of Bless 0), (Scroll of Cure Wounds 0), (Scroll of Shield 0), (Scroll of Misty Step 0), (Scroll of Lesser Restoration 0), (Scroll of Fireball 0), (Scroll of Counterspell 0), (Scroll of Remove Curse 0)',
  ],
  [
    'Alchemist',
    'srd-5.2.1',
    "Potion of Healing 2500 in 1, Antitoxin 5000 in 5, Alchemist's Fire 5000 in 5, Acid 2500 in 3, Holy Water 2500 in 3, Basic Poison 10000 in 10",
  ],
  [
    'Alchemist',
    'srd-5.1',
    "Potion of Healing 2500 in 10, Antitoxin 5000 in 10, Alchemist's Fire 5000 in 10, Acid 2500 in 5, Holy Water 2500 in 5, Basic Poison 10000 in 20",
  ],
  ['Tailor', 'srd-5.1', "Common clothes 25 in 1, Traveler's clothes 100 in 1, Costume 250 in 1, Fine clothes 750 in 3"],
  ['Smith', 'srd-5.1', ''],
  ['scribe', 'srd-5.2.1', ''],
] as const)('%s under %s', (what, preset, expected) => {
  // The first column is either the temple kind or a workshop specialty. "Smith" and lower-case
  // "scribe" expect nothing, which pins the exact, case-sensitive match.
  const offers = what === 'temple' ? presetOffers(what, preset) : presetOffers('workshop', preset, what)
  // Parentheses mark an unapproved offer, and "in 10" gives the days for one approved piece.
  // Antitoxin under SRD 5.1 is worth 5000 at 500 a day, hence 10.
  const told = offers.map(({ name, priceCopper, approved, time }) => {
    const days = time.kind === 'downtime-days' && approved ? ` in ${time.days}` : ''
    return approved ? `${name} ${priceCopper}${days}` : `(${name} ${priceCopper})`
  })
  expect(told.join(', ')).toBe(expected)
})

describe('a price list for a provider that the DM has edited', () => {
  test('fills missing offers and unset prices only', () => {
    // Starts from SRD 5.1, where Remove Curse costs 0 and is unapproved, then drops Revivify and
    // sets Cure Wounds to 4000 by hand.
    const older = made('temple', { preset: 'srd-5.1' })
    const offers = older.offers
      .filter(({ key }) => key !== 'revivify')
      .map((offer) => (offer.key === 'cure-wounds' ? { ...offer, priceCopper: 4000 } : offer))
    const applied = applyServicePreset({ ...older, offers }, 'srd-5.2.1').offers
    expect(applied.find(({ key }) => key === 'cure-wounds')).toMatchObject({ priceCopper: 4000 })
    expect(applied.find(({ key }) => key === 'remove-curse')).toMatchObject({ priceCopper: 30_000, approved: false })
    // The dropped offer returns last and approved because it comes fresh from the new list; Remove
    // Curse kept its old approval and gained just a price.
    expect(applied.at(-1)).toMatchObject({ key: 'revivify', approved: true })
  })

  test('leaves loan terms and roles as they are', () => {
    // A blank bank already has a loan with a rate of 0, which counts as set and survives. With the
    // link gone, the list's 500 is filled in.
    const bank = made('bank', { preset: 'blank' })
    expect(applyServicePreset(bank, 'srd-5.2.1').link).toEqual(bank.link)
    expect(applyServicePreset({ ...bank, link: undefined }, 'srd-5.1').link?.loan).toMatchObject({ rateBps: 500 })
    // The wage of 7 differs from the listed 200, so the test would notice if the listed guard
    // replaced this one.
    const guard = { key: 'guard', name: 'Guard', wageCopper: 7, periodDays: 7 }
    const agent = applyServicePreset({ ...made('hire'), link: { roles: [guard] } }, 'srd-5.2.1')
    expect(agent.link?.roles).toEqual([guard, expect.objectContaining({ key: 'porter' })])
  })
})

test('a new offer takes the next free key', () => {
  const keyed = (...keys: string[]) =>
    newServiceOffer(
      'temple',
      keys.map((key) => serviceOffer({ key })),
    ).key
  // Three entries start the count at 4, which is taken. In the next case two entries start it at
  // 3, also taken, and the free number 2 is passed over.
  expect(keyed('a', 'b', 'custom-4')).toBe('custom-5')
  expect(keyed('custom-1', 'custom-3')).toBe('custom-4')
})
