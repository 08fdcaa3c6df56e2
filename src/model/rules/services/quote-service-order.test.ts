/*
 * Tests what an order for a service costs and when it is refused. Each case describes just its
 * differences from a default town, provider, offer and request, and one helper merges them and
 * asks for a quote. Accepted orders are compared line by line and against their total, refused
 * ones by the sentence the player reads. The remaining tests cover the DM's review limit, what a
 * letter may give away about its recipient, and which item names count as animals.
 */
import { describe, expect, test } from 'vitest'
import type { ServiceOffer } from '../../records/places/service-offer.ts'
import type { ServiceOrderRequest } from '../../records/places/service-order-request.ts'
import { holding, position, shop } from '../../testing/campaign.ts'
import { offersByKind, orderRequest, person, serviceProvider, serviceTown } from '../../testing/services.ts'
import { isMountAnimal } from '../travel/quote-journey.ts'
import { quoteServiceOrder } from './quote-service-order.ts'

type Kind = keyof typeof offersByKind

/**
 * Everything but the kind is optional, and each part is laid over its fixture. The merge is
 * shallow, so a nested object such as an offer's time has to be given whole.
 */
interface Order {
  kind: Kind
  offer?: Partial<ServiceOffer>
  request?: Partial<ServiceOrderRequest>
  table?: Partial<Parameters<typeof serviceTown>[0]>
  provider?: Parameters<typeof serviceProvider>[1]
}

/**
 * Builds a town with one provider that has one offer, orders that offer for Ana, and returns the
 * terms. A refusal is thrown from here, so tests that expect one must wrap the call in a function.
 */
function quote({ kind, offer, request, table, provider }: Order) {
  const offers = [{ ...offersByKind[kind], ...offer }]
  // The table is spread last, so a case can replace whole parts of the town, such as its journal,
  // shops or people.
  const town = serviceTown({ providers: [serviceProvider(kind, { offers, ...provider })], ...table })
  return quoteServiceOrder(town, kind, offers[0]?.key ?? '', 'ana', orderRequest(request)).terms
}

/**
 * Three rubies for the whole order, however many units it has, because the quantity isn't per
 * unit. Who supplies them is left open, so each case has to say.
 */
const rubies = {
  key: 'ruby',
  label: 'ruby',
  minCopper: 50,
  quantity: 3,
  perUnit: false,
  consumed: true,
  supplyCopper: 70,
}
/**
 * Exactly the three rubies needed, each worth 60 against the least worth of 50, so cases fail just
 * for the reason they name.
 */
const gem = holding({ id: 'gem', name: 'Ruby', quantity: 3, unitCopper: 60 })
const pony = holding({ id: 'pony', name: 'Pony', quantity: 2 })
const elm = person('elm', { locationId: 'mill' })
const known = (npcId: string) => ({ id: `${npcId}:ana`, npcId, purseId: 'ana', messages: [] })
/**
 * A letter needs both parts: Elm living away from the shop, and a conversation that shows Ana
 * knows Elm. Cases leave one out to reach a particular refusal.
 */
const post = { people: [elm], world: { conversations: [known('elm')] } }
/**
 * The distance is in tenths of a mile, so 125 is 12.5 miles.
 */
const toMill = { destinations: [{ locationId: 'mill', deciMiles: 125, days: 4 }] }
const letter = { letter: { recipientNpcId: 'elm', text: 'Come home.' } }
const brings = (quantity: number, holdingId = 'gem', componentKey = 'ruby') => ({ componentKey, holdingId, quantity })

// The expected amounts are in copper. Modest rooms for 2 guests over 3 nights at 50 give 300, and
// 2 meals a day at 10 give 2 × 3 × 2 × 10 = 120. The letter costs 12.5 × 3 = 37.5, rounded up to
// 38. In the workshop case Ana brings 1 of 3 rubies, so Mira adds 2 at 70, which makes 140, and
// ordering 2 units doesn't double the rubies. Lessons show a line of 0 because they are charged
// later, per session.
test.each<[string, Order, [string, number][]]>([
  [
    'rooms and meals',
    { kind: 'inn', request: { beneficiaryPurseIds: ['ana', 'ben'], units: 3, inn: { tierKey: 'modest', meals: 2 } } },
    [
      ['Rooms · 2 guests × 3 nights × 5 sp', 300],
      ['Meals · 2 × 3 days × 2 × 1 sp', 120],
    ],
  ],
  [
    'a room without meals',
    { kind: 'inn', request: { beneficiaryPurseIds: ['ana'], inn: { tierKey: 'modest', meals: 0 } } },
    [['Rooms · 1 guest × 1 night × 5 sp', 50]],
  ],
  [
    'a letter, rounded up',
    { kind: 'courier', offer: { priceCopper: 3 }, provider: toMill, table: post, request: letter },
    [['12.5 mi × 3 cp a mile, rounded up to whole copper', 38]],
  ],
  [
    'stalls and feed',
    {
      kind: 'stable',
      table: { holdings: [pony] },
      request: { units: 3, stabling: { animalHoldingIds: ['pony'], feed: true } },
    },
    [
      ['Stalls · 2 animals × 3 nights × 5 cp', 30],
      ['Feed · 2 × 3 × 3 cp', 18],
    ],
  ],
  [
    'lessons, which cost nothing yet',
    { kind: 'trainer', request: { beneficiaryPurseIds: ['ben'], units: 4 } },
    [['Booking now · up to 4 training days at 10 gp a day, charged per approved session', 0]],
  ],
  [
    'work with what the provider adds',
    {
      kind: 'workshop',
      offer: { components: [{ ...rubies, supply: 'either' }] },
      table: { holdings: [gem] },
      request: { units: 2, contributions: [brings(1)] },
    },
    [
      ['2 × Scroll × 10 gp', 2000],
      ['ruby supplied by Mira × 2', 140],
    ],
  ],
])('the price of %s is told line by line', (_, order, lines) => {
  const terms = quote(order)
  expect(terms.lines.map(({ label, copper }) => [label, copper])).toEqual(lines)
  // The total must equal the sum of its lines, so a charge without a line, or a line that isn't
  // charged, fails here.
  expect(terms.priceCopper).toBe(lines.reduce((sum, [, copper]) => sum + copper, 0))
})

/**
 * By default the party has to bring the rubies itself; a case overrides the supplier, the least
 * worth or the material to reach its own refusal.
 */
const ruby = (fields: object = {}) => ({ components: [{ ...rubies, supply: 'party' as const, ...fields }] })

// Each row pairs a sentence with the smallest change that causes it. Some depend on sums: two
// components that need 2 rubies each ask for 4 of the 3 Ana holds, though either alone could be
// met, and 10 units at 400 days make 4000, above the 3650 allowed. A least worth of 100 turns away
// rubies worth 60. A spell of level 6 needs a city, so a town is too small.
test.each<[string, Order]>([
  [
    'Services pause while the DM reviews downtime.',
    {
      kind: 'temple',
      table: { journal: { services: { providers: [serviceProvider('temple')], orders: [], resting: true } } },
    },
  ],
  [
    "Mira isn't at The Full Sack.",
    {
      kind: 'temple',
      table: { world: { characterPositions: [position({ purseId: 'mira', inParty: false, locationId: 'mill' })] } },
    },
  ],
  [
    "Ana isn't at The Full Sack.",
    { kind: 'temple', table: { world: { characterPositions: [position({ inParty: false, locationId: 'mill' })] } } },
  ],
  ['The Full Sack is closed.', { kind: 'temple', table: { shops: [shop({ locationId: 'docks', closed: true })] } }],
  ['Not taking new orders: “A wake”', { kind: 'temple', provider: { paused: { reason: 'A wake' } } }],
  [
    'Tobin offers no services while a player speaks for them.',
    {
      kind: 'temple',
      provider: { npcId: 'tobin' },
      table: { people: [person('tobin', { controllerPurseId: 'ben' })] },
    },
  ],
  ['Choose an offer the DM has approved.', { kind: 'temple', offer: { approved: false } }],
  ['Only in a city. Port is a town.', { kind: 'temple', offer: { spellLevel: 6 }, provider: { settlement: 'town' } }],
  ['Choose between 1 and 10 for this offer.', { kind: 'workshop', request: { units: 11 } }],
  ['Choose who the spell is cast on.', { kind: 'temple' }],
  ['Choose each character once.', { kind: 'inn', request: { beneficiaryPurseIds: ['ana', 'ana'] } }],
  ['Choose a party character.', { kind: 'temple', request: { beneficiaryPurseIds: ['mira'] } }],
  ['Carry the item you want identified.', { kind: 'sage' }],
  ["This offer doesn't look at an item.", { kind: 'workshop', request: { itemHoldingId: 'gem' } }],
  [
    'Ana can only write to someone they know.',
    { kind: 'courier', provider: toMill, request: letter, table: { people: [elm] } },
  ],
  [
    "The courier doesn't deliver to where Elm is.",
    {
      kind: 'courier',
      provider: { destinations: [{ locationId: 'port', deciMiles: 5, days: 1 }] },
      request: letter,
      table: post,
    },
  ],
  ['No post leaves here yet.', { kind: 'courier', request: letter, table: post }],
  [
    'No post leaves here yet.',
    {
      kind: 'courier',
      provider: { destinations: [{ locationId: 'docks', deciMiles: 5, days: 1 }] },
      request: letter,
      table: post,
    },
  ],
  ['Letters go by courier.', { kind: 'workshop', request: letter }],
  [
    'Choose animals: horses, ponies, mules and the like.',
    { kind: 'stable', table: { holdings: [gem] }, request: { stabling: { animalHoldingIds: ['gem'], feed: false } } },
  ],
  [
    "Pony isn't Ana's. Its owner books for it.",
    {
      kind: 'stable',
      table: { holdings: [{ ...pony, purseId: 'ben' }] },
      request: { stabling: { animalHoldingIds: ['pony'], feed: false } },
    },
  ],
  ['Choose a room the inn offers.', { kind: 'inn', request: { beneficiaryPurseIds: ['ana'] } }],
  ['Bring the ruby this service needs.', { kind: 'workshop', offer: ruby() }],
  ['This service needs only 3 × ruby.', { kind: 'workshop', offer: ruby(), request: { contributions: [brings(4)] } }],
  ['Bring 3 × ruby.', { kind: 'workshop', offer: ruby(), request: { contributions: [brings(2)] } }],
  [
    'Mira supplies the ruby.',
    { kind: 'workshop', offer: ruby({ supply: 'provider' }), request: { contributions: [brings(3)] } },
  ],
  ['Offer only the items this service needs.', { kind: 'workshop', request: { contributions: [brings(3)] } }],
  [
    'Offer a ruby, not another item.',
    {
      kind: 'workshop',
      offer: ruby({ materialKey: 'ruby' }),
      table: { holdings: [pony] },
      request: { contributions: [brings(3, 'pony')] },
    },
  ],
  [
    'Offer a ruby owned by the paying character.',
    {
      kind: 'workshop',
      offer: ruby({ materialKey: 'ruby', minCopper: 0 }),
      request: { contributions: [brings(3, 'gone')] },
    },
  ],
  [
    'Offer a ruby owned by the paying character, worth at least 1 gp.',
    {
      kind: 'workshop',
      offer: ruby({ minCopper: 100 }),
      table: { holdings: [gem] },
      request: { contributions: [brings(3)] },
    },
  ],
  [
    'Unequip the ruby before handing it over.',
    {
      kind: 'workshop',
      offer: ruby(),
      table: { holdings: [{ ...gem, equipped: true }] },
      request: { contributions: [brings(3)] },
    },
  ],
  [
    "You don't carry enough Ruby.",
    {
      kind: 'workshop',
      offer: { components: ['a', 'b'].map((key) => ({ ...rubies, key, quantity: 2, supply: 'party' })) },
      table: { holdings: [gem] },
      request: { contributions: [brings(2, 'gem', 'a'), brings(2, 'gem', 'b')] },
    },
  ],
  [
    'This order would take more than 3650 downtime days.',
    { kind: 'workshop', offer: { time: { kind: 'downtime-days', days: 400, perUnit: true } }, request: { units: 10 } },
  ],
])('an order is refused with “%s”', (sentence, order) => {
  // A string given to toThrow has to occur somewhere in the message, so a longer message would
  // pass too.
  expect(() => quote(order)).toThrow(sentence)
})

// The limit is exclusive: at 1000 the order goes through as "auto", and a limit one copper lower
// sends the same order to the DM. Changing the price of the temple fixture means moving both
// numbers.
test('what is dear waits for the DM, and what is expensive to the copper doesn’t yet', () => {
  const review = (reviewAboveCopper: number) =>
    quote({ kind: 'temple', provider: { reviewAboveCopper }, request: { beneficiaryPurseIds: ['ana'] } }).review
  expect([review(1000), review(999)]).toEqual(['auto', 'dm'])
})

describe('a letter', () => {
  test('can’t go to whom somebody meets here', () => {
    // Elm has no location of their own here, unlike in the shared post setup, and so counts as
    // present. The conversation stays, so the refusal can't come from Ana not knowing Elm.
    const here = { people: [person('elm')], world: post.world }
    const send = () => quote({ kind: 'courier', provider: toMill, request: letter, table: here })
    expect(send).toThrow('Elm is here. Talk to them instead.')
  })

  test('doesn’t tell where a hidden group is with whom it goes to', () => {
    const group = {
      id: 'owls',
      name: 'Owls',
      colour: 'blue',
      status: 'active',
      locationId: 'mill',
      createdAt: 1,
    } as const
    // Elm's place comes from the group: the position names no location itself, and the group is at
    // the mill, where the courier does deliver.
    const characterPositions = [position({ purseId: 'elm', groupId: 'owls' })]
    const send = (hidden: boolean) => {
      const world = { ...post.world, characterPositions, groups: [{ ...group, hidden }] }
      // Just the hidden flag differs between the two runs, so a different outcome can come from
      // nothing else.
      return quote({ kind: 'courier', provider: toMill, request: letter, table: { ...post, world } }).letter?.placeName
    }
    expect(send(false)).toBe('Mill')
    // The refusal is the same sentence as for a place the courier doesn't serve. A separate
    // message for hidden groups would tell the player that there is something to find.
    expect(() => send(true)).toThrow("The courier doesn't deliver to where Elm is.")
  })
})

// The other names contain animal words by accident: "mule" in Amulet, "ox" in Antitoxin and
// Strongbox, "mount" in Mountain map. A plain substring search would let them in, and "Saddle,
// riding" shows that the word riding alone isn't enough.
test('a stable takes animals, and nothing that only sounds like one', () => {
  const animals = ['Warhorse', 'Old mule', 'Oxen', 'Riding lizard']
  const others = ['Amulet', 'Antitoxin', 'Strongbox', 'Saddle, riding', 'Mountain map']
  // The filter keeps the order, so comparing with the animals checks both that all of them are
  // accepted and that none of the others slips through.
  expect([...others, ...animals].filter((name) => isMountAnimal({ name }))).toEqual(animals)
})
