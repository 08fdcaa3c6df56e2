/*
 * Checks how maps, locations and zones come down to one place key, and what follows from it for
 * names, distances, splits and a character's trip to another map. The cases share a small world: a
 * tavern in a town on a coast, a cellar that leads to a cave, and two maps that lie inside each
 * other. world builds a campaign from these with a few fields replaced, so changing a shared map
 * or location affects cases far below.
 */
import { describe, expect, test } from 'vitest'
import type { Zone } from '../../records/party/zone.ts'
import type { MarketLocation } from '../../records/places/market-location.ts'
import { emptyWorld, type WorldState } from '../../records/world/world-state.ts'
import { campaign, mapRecord } from '../../testing/campaign.ts'
import { enclosingPlaceKey, mapPlaceKey, placeKeyName } from './place-keys.ts'
import { placeDistanceEstimate, placeKindOf, placesAdjacent, placeSplitRule } from './place-travel.ts'
import { checkZoneTravel, zoneTravelMessage } from './zone-travel.ts'

const place = (id: string, kind: MarketLocation['kind'], parentId: string | null): MarketLocation => ({
  id,
  kind,
  parentId,
  name: id,
  description: '',
})
/**
 * The tavern is a mere area, so it counts as its town: maps there are expected under loc:town, not
 * loc:tavern.
 */
const locations = [place('coast', 'region', null), place('town', 'town', 'coast'), place('tavern', 'area', 'town')]

const map = (id: string, fields: object = {}) => mapRecord(id, fields)
/**
 * placesAdjacent counts a link only if its visibility is party; with another value the cellar
 * would no longer lead to the cave.
 */
const link = (targetMapId: string) => ({ id: targetMapId, x: 0, y: 0, targetMapId, label: 'Door', visibility: 'party' })

/**
 * A zone's settings replace those of its kind altogether. So a zone made here is a wilderness in
 * which one travels freely, and without sizeMiles it doesn't get the 10 miles of its kind.
 */
const zone = (id: string, settings: Partial<Zone['settings']> = {}, fields: Partial<Zone> = {}): Zone => ({
  id,
  name: id,
  kind: 'wilderness',
  mapIds: [],
  locationIds: [],
  settings: { travel: 'free', ...settings },
  ...fields,
})

/**
 * The cellar has no location and takes its place from the tavern around it. Loop and hoop name
 * each other as parents, so a walk upwards must remember where it has been or it would never end.
 */
const maps = [
  map('tavern', { locationId: 'tavern' }),
  map('cellar', { connected: { parentMapId: 'tavern', links: [link('cave')] } }),
  map('cave', { type: 'dungeon' }),
  map('loop', { connected: { parentMapId: 'hoop' } }),
  map('hoop', { connected: { parentMapId: 'loop' } }),
]

/**
 * Fields come last and replace whole entries: passing maps drops the shared ones unless they are
 * spread in again. A null location leaves the party without one.
 */
function world(fields: Partial<WorldState> = {}, currentLocationId: string | null = 'tavern') {
  const market = { locations, currentLocationId }
  return campaign({ journal: { market, world: { ...emptyWorld(), maps, ...fields } } })
}

test('a map shows the place of its location, else that of the map around it', () => {
  const keys = (table = world()) => maps.map(({ id }) => mapPlaceKey(table, id))
  // The walk from loop goes to hoop and stops on coming back; with no place found, each falls back
  // to its own map key.
  expect(keys()).toEqual(['loc:town', 'loc:town', 'map:cave', 'map:loop', 'map:hoop'])
  // A zone made from the town renames the tavern's place. The cellar's own zone goes before the
  // map around it, and loop finds the zone of hoop before the circle closes.
  const zones = [zone('old town', {}, { derivedFrom: 'loc:town' }), zone('deep', {}, { mapIds: ['cellar', 'hoop'] })]
  expect(keys(world({ zones }))).toEqual(['zone:old town', 'zone:deep', 'map:cave', 'zone:deep', 'zone:deep'])
})

test('every place has a name, a kind and perhaps one around it', () => {
  // parentZoneId holds a whole place key, which may also be a location's, as here the coast.
  const table = world({
    zones: [zone('wood', {}, { parentZoneId: 'loc:coast' }), zone('bay', {}, { derivedFrom: 'loc:tavern' })],
  })
  // Keys whose record is gone still get a name and a kind: the prefix decides, district for loc
  // and custom for the others. The bay has no parent and finds its region through the tavern that
  // it was made from.
  const keys = ['loc:town', 'loc:tavern', 'loc:gone', 'map:cave', 'map:gone', 'zone:wood', 'zone:bay', 'zone:gone']
  expect(keys.map((key) => [placeKeyName(table, key), placeKindOf(table, key), enclosingPlaceKey(table, key)])).toEqual(
    [
      ['town', 'town', 'loc:coast'],
      ['tavern', 'district', 'loc:coast'],
      ['this place', 'district', undefined],
      ['cave', 'dungeon', undefined],
      ['this place', 'custom', undefined],
      ['wood', 'wilderness', 'loc:coast'],
      ['bay', 'wilderness', 'loc:coast'],
      ['this place', 'custom', undefined],
    ],
  )
})

// The town reaches the cave through the cellar's link. The wood has no maps, so only the DM's word
// can join it, and notAdjacent wins when both lists name the same place.
test.each([
  ['joins two places', 'loc:town', [], true],
  ['joins no others', 'map:loop', [], false],
  ['or the DM’s word does', 'zone:wood', [zone('wood', { adjacent: ['map:cave'] })], true],
  [
    'unless the DM parts them',
    'zone:wood',
    [zone('wood', { adjacent: ['map:cave'], notAdjacent: ['map:cave'] })],
    false,
  ],
])('an entrance %s', (_, key, zones, isNear) => {
  // Asked both ways round, as the link and the DM's lists are recorded on one side only.
  expect(placesAdjacent(world({ zones }), key, 'map:cave')).toBe(isNear)
  expect(placesAdjacent(world({ zones }), 'map:cave', key)).toBe(isNear)
})

// With nothing around either, the sizes are added: 1 + 10 = 11 miles, at 24 a day rounded up to 1
// day. The glade lies in a land of 100 miles, of which nine tenths count: 90 miles, 3.75 days, so
// 4. It is enough that the destination has a place around it.
test.each([
  ['across both of them', 'zone:market', 'zone:wood', { miles: 11, days: 1, pace: 24 }],
  ['through most of the land around them', 'zone:market', 'zone:glade', { miles: 90, days: 4, pace: 24 }],
])('a way is as long as it goes %s', (_, from, to, estimate) => {
  const zones = [
    zone('market', { sizeMiles: 1 }),
    zone('wood', { sizeMiles: 10 }),
    zone('glade', {}, { parentZoneId: 'zone:land' }),
    zone('land', { sizeMiles: 100 }),
  ]
  expect(placeDistanceEstimate(world({ zones }), from, to)).toEqual(estimate)
})

test('a place changes only the kind of the campaign’s rule for splits', () => {
  const splitRule = { rule: 'session-end', majority: 'unanimous', minutes: 15 } as const
  const zones = [zone('a', { splitRule: 'block' }), zone('b', { splitRule: 'allow' })]
  const rules = ['zone:a', 'zone:b', 'map:cave'].map((key) => placeSplitRule(world({ zones, splitRule }), key))
  // A block replaces the rule, whereas allow is added beside it and leaves session-end standing.
  // Majority and minutes stay the campaign's in both.
  expect(rules).toEqual([{ ...splitRule, rule: 'block' }, { ...splitRule, allow: true }, splitRule])
})

describe('a character who goes to another map', () => {
  const ana = { id: 'ana', name: 'Ana' }
  const scouts = { id: 'scouts', name: 'Scouts', colour: 'blue', status: 'active', createdAt: 0 } as const
  const onMap = (mapId: string) => ({ mapId, x: 0, y: 0, environment: 'Other', description: '' }) as const
  const moor = map('moor', { type: 'regional' })
  // Puts the party on a map with no current location, so that its place follows from the map
  // alone.
  const outOn = (mapId: string, fields: Partial<WorldState> = {}) =>
    world({ maps: [...maps, moor, map('crypt', { type: 'dungeon' })], partyPosition: onMap(mapId), ...fields }, null)
  // Makes the cave a place of journeys: leaving it then counts as being on the road, although its
  // entrance still leads to the town.
  const waste = zone('waste', { travel: 'journey' }, { mapIds: ['cave'] })

  // The loop is 45 miles away because the coast around the town, a region with no size of its own,
  // counts as 50 miles, of which nine tenths are taken; at 24 a day that makes 2 days. Hoop can be
  // reached from loop without a link, since a parent map counts as a way.
  test.each([
    ['stays with the party where the place is the same', world(), 'cellar', { kind: 'same' }],
    ['splits off where nobody is', world(), 'cave', { kind: 'split', from: 'loc:town', to: 'map:cave' }],
    [
      'joins those who are there',
      world({ groups: [{ ...scouts, locationId: null, position: onMap('cave') }] }),
      'cave',
      { kind: 'join', group: 'scouts' },
    ],
    ['needs a journey to what isn’t next to it', world(), 'loop', { kind: 'far', miles: 45, days: 2 }],
    ['follows the party’s marker on the road', outOn('moor'), 'moor', { kind: 'same' }],
    [
      'goes nowhere else from there',
      outOn('moor'),
      'cellar',
      { kind: 'refused', message: expect.stringContaining('on the road') },
    ],
    ['comes back out of a cave', outOn('cave'), 'cellar', { kind: 'split', from: 'map:cave', to: 'loc:town' }],
    [
      'knows no way from one dungeon to another',
      outOn('cave'),
      'crypt',
      { kind: 'refused', message: 'Viewing only — Ana knows no way there from cave.' },
    ],
    [
      'unless one travels there by journeys',
      outOn('cave', { zones: [waste] }),
      'cellar',
      { kind: 'refused', message: expect.stringContaining('on the road') },
    ],
    ['and from a map that nothing is said of', outOn('loop'), 'hoop', { kind: 'split', from: 'map:loop' }],
    [
      'needs a place to come from',
      world({}, null),
      'cave',
      { kind: 'refused', message: expect.stringContaining('no place yet') },
    ],
  ])('%s', (_, table, mapId, check) => {
    expect(checkZoneTravel(table, ana, mapId)).toMatchObject(check)
  })

  test('comes from the map its token is on, if the party is nowhere', () => {
    // The last argument is the token's map. The tavern stands for the town, so the trip starts
    // there although the party has no place.
    const check = checkZoneTravel(world({}, null), ana, 'loop', 'tavern')
    expect(check).toMatchObject({ kind: 'far', from: 'loc:town' })
    expect(zoneTravelMessage(check)).toBe('This trip takes about 2 days. Ask your DM to plan the journey.')
  })
})
