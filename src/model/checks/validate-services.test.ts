/*
 * Tries the rules for service providers through the same command that a DM's save goes through,
 * not by calling the check directly. A table of unsound providers pairs each with the sentence
 * that must refuse it. The last test shows that an old fault blocks no unrelated change, but does
 * block a change to the faulty provider itself.
 */
import { expect, test } from 'vitest'
import { applyCommand } from '../engine/apply-command.ts'
import type { ServiceOffer } from '../records/places/service-offer.ts'
import type { ServiceProvider } from '../records/places/service-provider.ts'
import { dm } from '../testing/campaign.ts'
import { coachOffer, offersByKind, serviceProvider, serviceTown } from '../testing/services.ts'
import type { CommandInput } from '../engine/vocabulary.ts'

type Kind = keyof typeof offersByKind

/**
 * The town starts without providers and before is null, so the provider is new and none of its
 * faults can be excused as an old one.
 */
const save = (provider: ServiceProvider) =>
  applyCommand(serviceTown({ providers: [] }), dm, {
    kind: 'service-provider',
    id: 'c',
    providerId: provider.id,
    before: null,
    provider,
  })
/**
 * The given fields are spread last, so that an explicit undefined takes a field away: tiers:
 * undefined leaves an inn offer without its room tiers.
 */
const offering = (kind: Kind, fields: Partial<ServiceOffer>, others: readonly ServiceOffer[] = []) =>
  serviceProvider(kind, { offers: [{ ...offersByKind[kind], ...fields }, ...others] })
const { workshop, sage } = offersByKind

// Each provider has to get past the rules that are checked before its own. That is why the sage's
// Identify borrows the workshop's time here: otherwise the rule about time, which comes earlier,
// could answer instead.
test.each<[string, ServiceProvider]>([
  [
    'A service provider needs an existing shop with a location and an existing NPC.',
    serviceProvider('inn', { shopId: 'x' }),
  ],
  ['a link opens another screen and has no offers.', { ...serviceProvider('inn'), kind: 'bank' }],
  ['only fence, bank and hire links carry link settings.', serviceProvider('inn', { link: {} })],
  [
    'only a courier has destinations.',
    serviceProvider('inn', { destinations: [{ locationId: 'mill', deciMiles: 1, days: 1 }] }),
  ],
  [
    'A coach route needs its map, waypoints and terrain together.',
    serviceProvider('stable', { routes: [{ key: 'r', toLocationId: 'mill', paceMilesPerDay: 9, mapId: 'land' }] }),
  ],
  [
    'A coach route needs an existing Market location.',
    serviceProvider('stable', { routes: [{ key: 'r', toLocationId: 'x', paceMilesPerDay: 9 }] }),
  ],
  ['Duplicate service offers.', offering('inn', {}, [offersByKind.inn])],
  ['Coach: only a stable runs a coach.', offering('inn', {}, [coachOffer])],
  ['Scroll: a stable offers stabling by the night or a coach.', serviceProvider('stable', { offers: [workshop] })],
  ['Rooms: this kind of service uses per night time.', offering('inn', { time: { kind: 'instant' } })],
  ['Rooms: an inn offer needs room tiers.', offering('inn', { tiers: undefined })],
  [
    'Identify: only a sage or a temple identifies an item.',
    serviceProvider('workshop', { offers: [{ ...sage, time: workshop.time }] }),
  ],
  ['Swordplay: a subject needs a training category and makes nothing.', offering('trainer', { category: undefined })],
  ['Scroll: a workshop order makes an item.', offering('workshop', { output: { kind: 'record' } })],
  [
    'A rumour needs its full text.',
    serviceProvider('inn', { rumours: [{ id: 'r', teaser: 'Psst.', priceCopper: 5, once: 'party' }] }),
  ],
])('the DM can’t save “%s”', (sentence, provider) => {
  // Given a string, toThrow looks for it anywhere in the message, so a sentence above may leave
  // out the provider's name that comes before it.
  expect(() => save(provider)).toThrow(sentence)
})

test('what a campaign lacks already refuses nothing else', () => {
  // No location "gone" is meant to exist in the town, so this courier is at fault from the start.
  const stale = serviceProvider('courier', { destinations: [{ locationId: 'gone', deciMiles: 1, days: 1 }] })
  const table = serviceTown({ providers: [stale] })
  const command = {
    kind: 'service-provider',
    id: 'c',
    providerId: 'inn',
    before: null,
    provider: serviceProvider('inn'),
  } satisfies CommandInput
  // Both providers are there afterwards: the courier's fault was known before and doesn't stop the
  // inn.
  expect(applyCommand(table, dm, command).journal.services?.providers).toHaveLength(2)
  // Only the name changes, yet the courier is now another record, and the destination it still
  // lacks counts as a new fault.
  const moved = { ...command, providerId: 'courier', before: stale, provider: { ...stale, name: 'Swift' } }
  expect(() => applyCommand(table, dm, moved)).toThrow(
    'Swift: A courier destination needs an existing Market location.',
  )
})
