/*
 * Checks placeServices from both sides: what a viewer is shown, and whether applyCommand then lets
 * it be done. The main test builds 400 random towns, compares Ana's usable rows with the commands
 * that succeed for her, and then compares the DM's unmarked rows with hers. The random towns are
 * frozen, since many commands are tried on the same table. The smaller tests settle single cases:
 * a player alone at sea, a map of another place, the wording of services, the descriptions of
 * people and what playerView holds back.
 */
import { expect, test } from 'vitest'
import { attempt } from '../../base/refusal.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { mapConnectionsSchema } from '../../records/world/connected-map.ts'
import { emptyTradeEconomy } from '../../records/trade/trade-economy.ts'
import { readServices } from '../../records/places/services-state.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { deepFreeze } from '../../base/frozen.ts'
import { dm, holding, player, purse, shop, stockLine } from '../../testing/campaign.ts'
import { corner, wheat, wheatTerms } from '../../testing/fair.ts'
import { Chance } from '../../testing/random/chance.ts'
import { randomTown } from '../../testing/random/random-town.ts'
import { person, serviceOffer, serviceProvider, serviceTown, townPlaces } from '../../testing/services.ts'
import { atSea } from '../../testing/ship-at-sea.ts'
import { playerView } from '../../view/player-view.ts'
import { seatStandpoints } from '../party/group-members.ts'
import { groupPlace, isApart } from '../party/party-groups.ts'
import { hireUnavailableReason, serviceUnavailableReason } from '../services/unavailable.ts'
import { placeServices } from './place-services.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'
import { unchecked } from '../../testing/unchecked.ts'

const ana = player('ana')

/** A random town with something of every kind, at random places. */
function randomPlaces(chance: Chance): CampaignTable {
  const town = randomTown(chance)
  const somewhere = () => chance.pick(townPlaces)?.id ?? 'port'
  const shops = [...town.shops, ...['forge', 'den'].map((id) => shop({ id, name: id, locationId: somewhere() }))]
  const world = readWorld(town.journal.world)
  // One town in six is on the road. That takes two changes that belong together further down: the
  // market loses its current location, and the world gets a party position on a map.
  const isOnRoad = chance.below(6) === 0
  // The town's purses get 999 gp and each shop nine of its one stock line, so a refused purchase
  // points to place or rights rather than to money or empty shelves.
  return deepFreeze({
    ...town,
    purses: [...town.purses.map((each) => ({ ...each, coins: { cp: 0, sp: 0, ep: 0, gp: 999, pp: 0 } })), chest],
    shops: shops.map((each) => (each.id === 'den' ? { ...each, blackMarket: true } : each)),
    stock: shops.map(({ id }) => stockLine({ id: `${id}-stock`, shopId: id, quantity: 9 })),
    holdings: [
      ...town.holdings,
      ...['ana', 'ben', 'fund'].map((purseId) =>
        holding({ id: `${purseId}-house`, purseId, kind: 'property' as const, locationId: somewhere() }),
      ),
    ],
    listings: ['farm', 'inn'].map((id) => {
      // A withdrawn listing must be missing from the rows and refused by the command as well, so
      // both states have to turn up.
      const status = chance.pick(['available', 'withdrawn'] as const)
      return {
        id,
        name: id,
        kind: 'property' as const,
        copper: 9,
        quantity: 1,
        notes: '',
        locationId: somewhere(),
        status,
      }
    }),
    journal: {
      ...town.journal,
      ...(isOnRoad && { market: { locations: townPlaces, currentLocationId: null } }),
      tradeEconomy: {
        ...emptyTradeEconomy(),
        settings: { ...emptyTradeEconomy().settings, enabled: true },
        commodities: [wheat],
        exchanges: [{ ...corner, locationId: chance.below(3) ? somewhere() : null, visible: chance.below(3) > 0 }],
      },
      world: {
        ...world,
        blackMarketActive: chance.below(2) === 0,
        ...(isOnRoad && { partyPosition: { environment: 'Roads', description: '', mapId: 'land', x: 0, y: 0 } }),
      },
    },
  } satisfies CampaignTable)
}

/**
 * Declared below randomPlaces, which uses it. That works because the function first runs inside a
 * test, when the whole module has been evaluated.
 */
const chest = purse({ id: 'chest', name: 'Chest', control: 'npc', nonParty: true, copper: 100_000 })

/** What Ana can do where she is, tried out one by one. */
function allowedTo(table: CampaignTable, view: CampaignTable): string[] {
  // A refused command comes back from attempt as a string, so any other type means that it went
  // through. The result is thrown away, and each try starts from the same table.
  const may = (fields: object) =>
    typeof attempt(() => applyCommand(table, ana, unchecked({ id: 'try', purseId: 'ana', quantity: 1, ...fields }))) !==
    'string'
  // Services are judged by their reasons instead of by a command. An agent whose sole obstacle is
  // that nobody can be hired still counts as open, because its row says so without being disabled.
  const open = readServices(view.journal.services).providers.filter((provider) => {
    const reason = serviceUnavailableReason(view, provider, 'ana')
    return !reason || reason === hireUnavailableReason(view, provider, 'ana')
  })
  // The keys have the form that the test builds from the rows, such as shop:den or service:temple.
  // Both lists are sorted, so the order of the sources doesn't matter in that comparison.
  return [
    ...table.shops
      .filter(({ id }) => may({ kind: 'buy' as const, stockId: `${id}-stock` }))
      .map(({ id }) => `shop:${id}`),
    ...table.listings
      .filter(({ id }) => may({ kind: 'listing' as const, listingId: id }))
      .map(({ id }) => `listing:${id}`),
    ...(may({ kind: 'trade-buy' as const, ...wheatTerms(table) }) ? ['exchange:corner'] : []),
    ...readWorld(table.journal.world)
      .npcs.filter(({ id: npcId }) => may({ kind: 'npc-message' as const, npcId, text: 'Hello', asNpc: false }))
      .map(({ id }) => `npc:${id}`),
    ...open.map(({ id }) => `service:${id}`),
  ].toSorted()
}

test('a player is shown exactly what the commands then allow', () => {
  const seen = new Set<string>()
  for (let seed = 1; seed <= 400; seed += 1) {
    // The seed alone decides the town, and the failure messages name it, so a failing town can be
    // built again.
    const table = randomPlaces(new Chance(seed * 7919))
    // Rows are computed from the player's view, while the commands run on the full table. A view
    // that lacks something the rows need would therefore show up as a difference.
    const view = playerView(table, ana)
    const [groupId] = seatStandpoints(table, ana)
    const { locationId } = groupPlace(table, groupId)
    const result = placeServices(view, { ...ana, shopIds: view.shops.map(({ id }) => id) })
    // Modes and kinds of row are collected over all seeds, for the check after the loop that the
    // random towns really reached these cases.
    seen.add(result.mode)
    // Out on the road, the party has only its companions to talk to.
    if (result.mode === 'road') expect(allowedTo(table, view).filter((key) => !key.startsWith('npc:'))).toEqual([])
    if (result.mode !== 'here') continue
    // Three sorts of row are left out before comparing: disabled ones, those whose detail says
    // Closed, and property, for which allowedTo tries no command.
    const rows = result.rows.filter(({ disabled, detail, reference }) => {
      return !disabled && !detail.startsWith('Closed') && reference.kind !== 'property'
    })
    // Services carry a key of their own, as their reference names the npc. Without it, a provider
    // and the person behind it would both read npc:mira.
    const shown = rows.map(({ key, reference }) => key ?? `${reference.kind}:${reference.id}`)
    expect(shown.toSorted(), `seed ${seed}`).toEqual(allowedTo(table, view))
    for (const row of result.rows) seen.add(`${row.kind} ${locationId}`)
    expect(result.rows.some(({ dmOnly }) => dmOnly)).toBe(false)
    // The DM looks around with the groups.
    if (isApart(groupId)) continue
    // The DM has the same rows, and marks what players lack.
    const forDm = placeServices(table, dm, undefined, groupId)
    // If the DM got another mode than here, the empty list would fail against any row that the
    // player has.
    const open = forDm.mode === 'here' ? forDm.rows.filter(({ dmOnly, kind }) => !dmOnly && kind !== 'Property') : []
    // Neither list is sorted here, so the DM and the player must also get their rows in the same
    // order.
    const names = result.rows.filter(({ kind }) => kind !== 'Property').map(({ label }) => label)
    expect(
      open.map(({ label }) => label),
      `seed ${seed}`,
    ).toEqual(names)
  }
  // Guards against a loop that passes because nothing happened: each of these must have occurred
  // at least once in the 400 towns.
  expect([...seen]).toEqual(expect.arrayContaining(['here', 'road', 'nowhere', 'Trade port', 'Black market docks']))
})

test('whoever sails alone finds nothing of what the party has ashore', () => {
  const sea = atSea()
  const table = deepFreeze({ ...sea, shops: [shop({ locationId: 'docks' })], stock: [stockLine()] })
  // The party's shop at the docks has the lantern in stock, so being aboard is what stops Ana's
  // purchase.
  const buying = { id: 'try', kind: 'buy', stockId: 'lantern', purseId: 'ana', quantity: 1 } satisfies CommandInput
  expect(attempt(() => applyCommand(table, ana, buying))).toContain('aboard a ship away from the party')
  expect(placeServices(playerView(table, ana), ana)).toEqual({ mode: 'nowhere' })
  // The DM's default group is still ashore, so the same table gives here for one viewer and
  // nowhere for the other.
  expect(placeServices(table, dm)).toMatchObject({ mode: 'here' })
})

/**
 * The three pins cover a shop for everyone, a person for the DM under a label of its own, and a
 * shop that doesn't exist.
 */
const city: MapRecord = {
  id: 'city',
  name: 'City map',
  image: '/art/city.webp',
  locationId: 'mill',
  visible: true,
  anchors: [],
  markers: [],
  connected: mapConnectionsSchema.parse({
    placements: [
      { id: 'a', x: 0, y: 0, record: { kind: 'shop', id: 'shop' }, visibility: 'party' },
      { id: 'b', x: 0, y: 0, record: { kind: 'npc', id: 'mira' }, visibility: 'dm', label: 'The spy' },
      { id: 'c', x: 0, y: 0, record: { kind: 'shop', id: 'gone' }, visibility: 'party' },
    ],
  }),
}

test('a map of another place says where the party is, and what would be there', () => {
  const table = serviceTown({ providers: [] })
  const away = { mode: 'away', placeName: 'Mill', partyPlace: 'Docks' }
  const offered = { reference: { kind: 'shop', id: 'shop' }, label: 'Corner shop', kind: 'Shop', dmOnly: false }
  const rows = [{ ...offered, label: table.shops[0]?.name, action: 'Visit to shop' }]
  expect(placeServices(table, ana, city)).toEqual({ ...away, rows })
  // An array in toMatchObject must have the same length, so two rows also prove that the pin to
  // the missing shop is dropped for the DM. The empty object accepts the first row as it is.
  expect(placeServices(table, dm, city)).toMatchObject({ ...away, rows: [{}, { label: 'The spy', dmOnly: true }] })
  // The coast and the party's place are related, one lying within the other, so the map doesn't
  // count as elsewhere.
  expect(placeServices(table, ana, { ...city, locationId: 'coast' })).toMatchObject({ mode: 'here' })
})

const repairs = { paused: { reason: 'repairs' } }

test.each([
  ['an open one', {}, {}, { detail: 'Mira · 1 offer', action: 'Services' }],
  ['one that rests', repairs, {}, { disabled: 'Not taking new orders: repairs' }],
  ['one in a closed shop', repairs, { closed: true }, { detail: 'Closed: repairs', disabled: 'Closed: repairs' }],
  ['a fence', { kind: 'fence' as const }, { buyRate: 0.55 }, { detail: 'Mira · buys at 55%', action: 'Sell' }],
  ['an agent', { kind: 'hire' as const }, {}, { detail: 'Mira · no one for hire', action: 'Hire' }],
])('services: %s', (_, fields, shopFields, row) => {
  // The case's fields are spread last and can replace the defaults. The one offer keeps the
  // provider from being skipped as having nothing to offer.
  const provider = serviceProvider('temple', { offers: [serviceOffer()], ...fields })
  const shops = [shop({ locationId: 'port', ...shopFields })]
  // The black market must be active for the fence, whose row a player wouldn't get otherwise.
  const table = serviceTown({ providers: [provider], shops, world: { blackMarketActive: true } })
  const result = placeServices(table, ana)
  // In any other mode the expression is false, which fails the match instead of passing unnoticed.
  expect(result.mode === 'here' && result.rows.find(({ key }) => key === 'service:temple')).toMatchObject(row)
})

test('people are told apart by the beginning of their description', () => {
  const bard = person('bard', { description: `${'x'.repeat(100)}\nSecret` })
  const table = serviceTown({ providers: [], people: [bard, person('spy', { visible: false })] })
  const namesFor = (viewer: typeof dm | typeof ana) => {
    const result = placeServices(table, viewer)
    return result.mode === 'here' ? result.rows.filter(({ group }) => group === 'people') : []
  }
  expect(namesFor(ana).map(({ label }) => label)).toEqual(['Bard', 'Mira'])
  // The first line has 100 characters, so 79 of them and the ellipsis remain, and the second line
  // never appears.
  expect(namesFor(ana)[0]?.detail).toBe(`${'x'.repeat(79)}…`)
  // An absent person gets a row for the DM through a purse with the same id that stands here.
  expect(namesFor(dm).map(({ label, dmOnly }) => [label, dmOnly])).toContainEqual(['Spy', true])
})

test('hidden people, the DM’s pins and others’ property never leave for a player’s device', () => {
  const hidden = person('spy', { visible: false, description: 'Never seen' })
  const table = serviceTown({
    providers: [],
    people: [hidden],
    holdings: [holding({ purseId: 'ben', name: 'House of Ben', kind: 'property' as const, locationId: 'docks' })],
    world: { maps: [city] },
  })
  const told = JSON.stringify(playerView(table, ana))
  // The map itself must arrive, or the next check would pass simply because nothing was sent.
  expect(told).toContain('City map')
  // Ignoring case, the pattern catches the npc's id and name as well as the label of the DM's pin.
  expect(told).not.toMatch(/spy|Never seen|House of Ben/i)
})
