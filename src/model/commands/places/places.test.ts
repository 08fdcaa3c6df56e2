/*
 * Runs commands against small campaign tables built in memory and checks what they leave behind:
 * places, the trade exchange of a city, shop addresses, the party's location and imported names.
 * Cases go through `applyCommand`, which takes a table, an actor and a command and either returns
 * another table or throws a sentence for the reader. Refusals are therefore tested by part of that
 * sentence, and successes by the journal, shops and purses of the returned table. The fixtures at
 * the top form one chain, a region around a city around an area, and most tables hold some part of
 * it.
 */
import { describe, expect, test } from 'vitest'
import { applyCommand } from '../../engine/apply-command.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { emptyFinance } from '../../records/finance/finance-state.ts'
import type { Journal } from '../../records/journal/journal.ts'
import type { Journey } from '../../records/party/journey.ts'
import type { Npc } from '../../records/npcs/npc.ts'
import type { MarketLocation } from '../../records/places/market-location.ts'
import { emptyMarket } from '../../records/places/market-state.ts'
import type { Shop } from '../../records/shops/shop.ts'
import { emptyWorld } from '../../records/world/world-state.ts'
import { nameImportFingerprint } from '../../rules/places/name-import-fingerprint.ts'
import { waitingReviews } from '../../rules/review/review-queue.ts'
import { campaign, dm, player, shop } from '../../testing/campaign.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'
import { unchecked } from '../../testing/unchecked.ts'

const coast: MarketLocation = { id: 'coast', kind: 'region', parentId: null, name: 'Coast', description: '' }
const harbour: MarketLocation = { ...coast, id: 'harbour', kind: 'city', parentId: 'coast', name: 'Harbour' }
const docks: MarketLocation = { ...coast, id: 'docks', kind: 'area', parentId: 'harbour', name: 'Docks' }

const bob: Npc = {
  id: 'bob',
  name: 'Bob',
  description: '',
  locationId: 'harbour',
  visible: true,
  barterAllowed: false,
  controllerPurseId: null,
}

const told = ({ journal }: CampaignTable) => journal.events.map(({ summary }) => summary)

/**
 * Builds all three kinds of change: `before` null creates a place, `after` null removes it, and
 * both together edit it. The ID is taken from `before` first, so an edit is aimed at the place as
 * it was. Tests that apply a second command to a resulting table pass an ID other than 'c'.
 */
const save = (before: MarketLocation | null, after: MarketLocation | null, id = 'c') => ({
  id,
  kind: 'market-location' as const,
  locationId: (before ?? after)?.id ?? '',
  before,
  after,
})

/**
 * Holds the region alone, so a city can be added to it, while an area has no city or town to lie
 * in and is refused.
 */
const withCoast = campaign({ journal: { market: { locations: [coast], currentLocationId: null } } })

/**
 * `before` has to describe the shop as the address test sets it up, in the harbour and without an
 * image.
 */
const toCoast = {
  id: 'c',
  kind: 'shop-location',
  shopId: 'shop',
  before: { locationId: 'harbour', image: null },
  locationId: 'coast',
  image: null,
} as const

describe('a place', () => {
  test.each([
    ['a player may not', player('ana'), save(null, docks), 'Only the DM can perform this action.'],
    [
      'it changed meanwhile',
      dm,
      save({ ...coast, name: 'Shore' }, { ...coast, name: 'Strand' }),
      'This location changed elsewhere.',
    ],
    [
      'it lies in nothing',
      dm,
      save(null, docks),
      'Choose a region for a city or town, and a city or town for an area.',
    ],
    ['another is saved', dm, { ...save(null, harbour), locationId: 'x' }, 'Location identity cannot change.'],
  ])('isn’t saved when %s', (_, actor, command, sentence) => {
    // `toThrow` with a string passes when the message contains it, so the table may quote just the
    // telling part of a sentence.
    expect(() => applyCommand(withCoast, actor, command)).toThrow(sentence)
  })

  test('keeps what the DM changed of it on two devices', () => {
    const renamed = applyCommand(withCoast, dm, save(coast, { ...coast, name: 'Strand' }))
    // This edit still carries the old name in `before`, but changes only the description. It is
    // merged field by field: 'Strand' from the first edit stays and 'Wet.' is added. The refused
    // case above differs because there the name itself is being changed from a value that is no
    // longer stored.
    const after = applyCommand(renamed, dm, save(coast, { ...coast, description: 'Wet.' }, 'd'))
    expect(after.journal.market?.locations).toEqual([{ ...coast, name: 'Strand', description: 'Wet.' }])
  })

  // Built while the tests are being collected and shared by the next two. Both derive new tables
  // from it and leave it as it is, so their order doesn't matter.
  const city = applyCommand(withCoast, dm, save(null, harbour))

  test('that is a city has an exchange that follows it until somebody touches it', () => {
    // Reads from `city` whichever table is being checked, so it gives the exchange as it was first
    // made.
    const exchange = () => city.journal.tradeEconomy?.exchanges[0]
    expect(exchange()).toMatchObject({ name: 'Harbour Trade Exchange', locationId: 'harbour' })
    expect(exchange()?.id).toMatch(/^city-exchange-harbour-[0-9a-f]{1,8}$/)

    const renamed = applyCommand(city, dm, save(harbour, { ...harbour, name: 'Haven' }, 'd'))
    expect(renamed.journal.tradeEconomy?.exchanges[0]?.name).toBe('Haven Trade Exchange')
    // The purse ID comes from the original exchange. Finding it in the renamed table shows that
    // the same purse was kept and given a new name, and not finding it after the removal shows
    // that the treasury went with its city.
    const treasury = (table: CampaignTable) => table.purses.find((purse) => purse.id === exchange()?.purseId)
    expect(treasury(renamed)?.name).toBe('Haven Trade Exchange treasury')

    const removed = applyCommand(city, dm, save(harbour, null, 'd'))
    expect([removed.journal.tradeEconomy?.exchanges, treasury(removed)]).toEqual([[], undefined])

    // Five copper in the treasury is enough to count as touched. From here on the exchange keeps
    // its name when the city is renamed, and stands in the way of removing the place.
    const funded = applyCommand(city, dm, {
      id: 'f',
      kind: 'post',
      purseId: exchange()?.purseId ?? '',
      copper: 5,
      summary: 'Stock',
    })
    const kept = applyCommand(funded, dm, save(harbour, { ...harbour, name: 'Haven' }, 'd'))
    expect(kept.journal.tradeEconomy?.exchanges[0]?.name).toBe('Harbour Trade Exchange')
    const town: MarketLocation = { ...harbour, kind: 'town' }
    const shrunk = applyCommand(funded, dm, save(harbour, town, 'd'))
    // The exchange outlives the step down from city to town, so the refusal has to hold for both
    // tables. Each pair is a constant tuple, which keeps the table and the place apart as types
    // when they are unpacked.
    for (const [table, place] of [[funded, harbour] as const, [shrunk, town] as const])
      expect(() => applyCommand(table, dm, save(place, null, 'e'))).toThrow('Still here: Harbour Trade Exchange.')
  })

  test('takes its exchange along though seasons name every exchange there is', () => {
    const exchanges = city.journal.tradeEconomy?.exchanges ?? []
    const turn = { id: 's', before: '', fromEpoch: 0, season: 2, mode: 'classic', hardship: '' } as const
    // The same season record is used twice below, in the quote of an applied downtime and as the
    // pending next season. Both mention the exchange, yet neither counts as somebody having
    // touched it, so the city can still be removed.
    const tradeSeason = { ...turn, realm: city.realm, exchanges, feedback: [], draws: [] }
    const quote = { loans: [], rules: [], lines: [], balances: [], tradeSeason }
    const days = { id: 'd', days: 9, fromDay: 0, name: 'Winter', status: 'applied', at: 1, quote } as const
    const finance = { ...emptyFinance(), downtime: [days] }
    const settled = { ...city, journal: { ...city.journal, finance, nextSeason: { draws: [], pending: tradeSeason } } }
    expect(applyCommand(settled, dm, save(harbour, null, 'd')).journal.tradeEconomy?.exchanges).toEqual([])
  })

  test.each<[string, Partial<Omit<CampaignTable, 'journal'>>, Partial<Journal>]>([
    ['The Anvil', { shops: [shop({ name: 'The Anvil', locationId: 'harbour' })] }, {}],
    ['Docks', {}, { market: { locations: [coast, harbour, docks], currentLocationId: null } }],
    ['the party', {}, { market: { locations: [coast, harbour], currentLocationId: 'harbour' } }],
    ['Bob', {}, { world: { ...emptyWorld(), npcs: [bob] } }],
  ])('isn’t removed from under %s', (name, stores, journal) => {
    const market = { locations: [coast, harbour], currentLocationId: null }
    // The journal of the case is spread last. Where it brings a market of its own, as for the
    // docks and the party, that replaces the default market whole; the other cases keep the
    // default.
    const table = campaign({ ...stores, journal: { market, ...journal } })
    expect(() => applyCommand(table, dm, save(harbour, null))).toThrow(`Still here: ${name}.`)
  })

  test.each<[string, Partial<Shop>, CommandInput, string]>([
    ['that is renamed', {}, save(harbour, { ...harbour, name: 'Haven' }), 'Haven'],
    ['around their own', { locationId: 'docks' }, save(harbour, { ...harbour, name: 'Haven' }), 'Haven'],
    ['that they leave', {}, toCoast, 'Coast'],
    [
      'but keep what else was written',
      { place: 'Harbour wall' },
      save(harbour, { ...harbour, name: 'Haven' }),
      'Harbour wall',
    ],
  ])('gives shops their address: one %s', (_, fields, command, address) => {
    // The address follows a place when it is exactly the old name, either of the shop's own
    // location or of the city around its area. 'Harbour' thus becomes 'Haven', while 'Harbour
    // wall' was written by hand and stays.
    const shops = [shop({ place: 'Harbour', locationId: 'harbour', ...fields })]
    const table = campaign({
      shops,
      journal: { market: { locations: [coast, harbour, docks], currentLocationId: null } },
    })
    expect(applyCommand(table, dm, command).shops[0]?.place).toBe(address)
  })

  test('loses its tier with its rank, and only the DM reads that', () => {
    const settlements = { places: { harbour: { tier: 'metropolis' } } }
    const market = { locations: [coast, harbour], currentLocationId: null }
    const table = campaign({ journal: { market, settlements } })
    // A town can have a settlement profile as well as a city, so this change leaves the stored one
    // untouched, tier included.
    const town = applyCommand(table, dm, save(harbour, { ...harbour, kind: 'town' }))
    expect(town.journal.settlements).toEqual(settlements)
    // Removing the place clears its profile. It was the last one and nothing else was set, so the
    // whole section disappears instead of staying behind empty.
    const gone = applyCommand(table, dm, save(harbour, null))
    expect(gone.journal.settlements).toBeUndefined()
    expect(gone.journal.events[0]).toMatchObject({ summary: 'Settlement profile cleared: Harbour', dmOnly: true })
  })
})

describe('the party', () => {
  const market = { locations: [coast, harbour], currentLocationId: null }
  const move = { id: 'c', kind: 'party-location', before: null, locationId: 'harbour' } satisfies CommandInput
  // The state between travelling and being there: all 10 of 10 minutes have passed and the status
  // is 'arrived', but the market still says that the party is nowhere. The DM's confirmation
  // closes that gap.
  const journey: Journey = {
    id: 'j',
    status: 'arrived',
    requestedBy: 'dm',
    legs: [{ environment: 'Roads' }],
    destinationLocationId: 'harbour',
    pace: { preset: 'normal', milesPerDay: 24 },
    forcedMarchHours: 0,
    costs: { rations: false, mounts: false, payerId: null, mountHoldingIds: [] },
    frozen: { durationMinutes: 10, travellerIds: [] },
    elapsedMinutes: 10,
    downtimeIds: [],
    createdAt: 1,
  }
  const travelling = (fields: Partial<Journey> = {}) =>
    campaign({ journal: { market, world: { ...emptyWorld(), journeys: [{ ...journey, ...fields }] } } })

  test('moves to a place, and back to nowhere in particular', () => {
    const there = applyCommand(campaign({ journal: { market } }), dm, move)
    // What the DM did without a connection as well is no other move.
    expect(applyCommand(there, dm, { ...move, id: 'other' }, { doneAt: 1 })).toEqual(there)
    // `before` must now name the harbour, since that is where the first move left the party.
    const back = applyCommand(there, dm, { ...move, id: 'd', before: 'harbour', locationId: null })
    expect(back.journal.market?.currentLocationId).toBeNull()
    expect(told(back)).toEqual(['Party location: Harbour', 'Party location cleared; all shops available'])
  })

  test('arrives where its journey took it, once the DM lets it in', () => {
    const before = travelling()
    expect(() => applyCommand(before, dm, save(harbour, null))).toThrow('Still here: a journey there.')
    expect(waitingReviews(before)).toMatchObject([{ kind: 'arrival', who: 'The party', what: 'Has reached Harbour' }])
    // Naming the journey makes the move its confirmation: the location changes, the journey is
    // completed and the waiting review goes away, all in one command.
    const after = applyCommand(before, dm, { ...move, journeyId: 'j' })
    expect(waitingReviews(after)).toEqual([])
    expect(after.journal.world?.journeys?.[0]).toMatchObject({ status: 'completed', decidedAt: expect.any(Number) })
    expect(told(after)).toEqual(['Party location: Harbour (journey arrived)'])
  })

  // The fields are spread over a move to the harbour, so each case states just what differs. With
  // a journey on the road, a plain move is told to stop it first, while a move naming the journey
  // is told that it hasn't arrived. A plain move to the very place where a journey has arrived is
  // refused too, because it would leave the arrival open.
  test.each([
    ['it moved meanwhile', campaign({ journal: { market } }), { before: 'coast' }, 'The party moved elsewhere.'],
    ['there is no such place', campaign(), {}, 'The party location no longer exists.'],
    ['it is on the road', travelling({ status: 'active' }), {}, 'Stop it on the road before moving the party.'],
    ['its arrival is to be confirmed', travelling(), {}, 'Confirm Move party here'],
    ['it isn’t there yet', travelling({ status: 'active' }), { journeyId: 'j' }, "This journey hasn't arrived."],
    ['it went elsewhere', travelling(), { journeyId: 'j', locationId: 'coast' }, "to the journey's destination"],
  ])('stays when %s', (_, table, fields, sentence) => {
    expect(() => applyCommand(table, dm, { ...move, ...fields })).toThrow(sentence)
  })
})

describe('a list of names', () => {
  const region = { kind: 'region', name: 'Coast' }
  const rows = [
    { kind: 'city', name: '  harbour', parentId: 'coast', path: [] },
    { kind: 'shop', name: 'Anchor', parentId: null, path: [region, { kind: 'town', name: 'Reef' }] },
    { kind: 'shop', name: 'ANCHOR', parentId: null, path: [region, { kind: 'town', name: 'reef' }] },
  ]
  // Takes the fingerprint from the table it is about to change, so the import is up to date and a
  // refusal must come from the rows themselves. The rows are loosely typed objects, hence
  // `unchecked`.
  const bring = (table: CampaignTable, list: object[]) => {
    const market = table.journal.market ?? emptyMarket()
    const before = nameImportFingerprint(market, table.shops)
    return applyCommand(table, dm, unchecked({ id: 'c', kind: 'market-name-import', before, rows: list }))
  }
  const market = { locations: [coast, harbour], currentLocationId: null }
  // The purse of 0 is a real setting and not a missing one: a shop that takes over this profile
  // must start with 0 and not with some default.
  const table = campaign({
    shops: [],
    stock: [],
    journal: { market, settlements: { places: { harbour: { tier: 'thorp', purse: 0, refill: 9 } } } },
  })

  test('creates what isn’t there, once', () => {
    // Names are compared without outer spaces and without regard to case. '  harbour' is the city
    // already there, 'Reef' is made for the first shop and found again as 'reef' for the second,
    // and 'ANCHOR' is the shop just made. Three rows thus leave one new location and one new shop.
    const after = bring(table, rows)
    expect(after.journal.market?.locations.map(({ name }) => name)).toEqual(['Coast', 'Harbour', 'Reef'])
    expect(after.shops).toMatchObject([{ id: 'names-c-s-1', name: 'Anchor', closed: true, wealth: 'modest' }])
    expect(after.journal.events).toMatchObject([{ summary: 'Names imported: 1 location, 1 shop', dmOnly: true }])
  })

  test('needs no region for the only city of that name', () => {
    const docks = { kind: 'area', name: 'Docks', parentId: null, path: [{ kind: 'city', name: 'harbour' }] }
    // The path names no region, but a single city matches, so the area is put there. With two
    // matches the import is refused, as the last test shows.
    expect(bring(table, [docks]).journal.market?.locations.at(-1)).toMatchObject({ name: 'Docks', parentId: 'harbour' })
  })

  test('gives a shop what its city has, even in a part of it that is new, wherever the party is', () => {
    const path = [region, { kind: 'city', name: 'Harbour' }, { kind: 'area', name: 'Old town' }]
    const away = { locations: [coast, harbour, { ...coast, id: 'hills', name: 'Hills' }], currentLocationId: 'hills' }
    // 'Old town' is created by this very import and has no profile, so the values come from the
    // city around it. The party is in the hills, which must make no difference.
    const after = bring({ ...table, journal: { ...table.journal, market: away } }, [
      { kind: 'shop', name: 'Anchor', parentId: null, path },
    ])
    expect(after.shops).toMatchObject([{ wealth: 'poor', buyRate: 0.3, merchantPurse: 0, merchantPurseRefill: 9 }])
  })

  test.each([
    ['a city in no region', [{ kind: 'city', name: 'Reef', parentId: null, path: [] }], '"Reef": choose a region'],
    ['a shop nowhere', [{ kind: 'shop', name: 'Reef', parentId: 'x', path: [] }], '"Reef": the selected shop location'],
    ['two parents', [{ kind: 'city', name: 'Reef', parentId: 'coast', path: [region] }], 'not both.'],
  ])('is refused for %s', (_, list, sentence) => {
    expect(() => bring(table, list)).toThrow(sentence)
  })

  test('is refused when names changed, or when two places have the same', () => {
    // Sent without `bring`, because that would work out a matching fingerprint and the refusal for
    // changed names could not occur.
    const command = { id: 'c', kind: 'market-name-import' as const, before: '{}', rows }
    expect(() => applyCommand(table, dm, unchecked(command))).toThrow('Location or shop names changed elsewhere.')
    const locations = [coast, harbour, { ...harbour, id: 'h2', name: 'HARBOUR' }]
    const twins = campaign({ journal: { market: { locations, currentLocationId: null } } })
    expect(() => bring(twins, rows)).toThrow('"harbour" is ambiguous at this location.')
  })
})
