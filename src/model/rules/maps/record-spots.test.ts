/*
 * Checks where records show up on maps, which maps are open to whom, and who may use a record.
 * `world` builds one campaign for most of this: the party is at `port`, which lies in `coast` and
 * contains `docks`, with a shop on either side of it and an inn that belongs to `spy`. The tests
 * vary the maps and the viewer, and mostly compare short strings made of the results.
 */
import { expect, test } from 'vitest'
import { emptyMarket } from '../../records/places/market-state.ts'
import type { MarketLocation } from '../../records/places/market-location.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import type { RecordReference } from '../../records/world/record-reference.ts'
import { emptyWorld, type WorldState } from '../../records/world/world-state.ts'
import { campaign, dm, holding, mapRecord, player, purse, shop } from '../../testing/campaign.ts'
import { mapEntities, mapRecordEntries } from './map-record-entries.ts'
import { recordAccessible } from './record-access.ts'
import { accessibleMaps, bestMapForRecord, classifySpots, mapRecordLink, recordSpots } from './record-spots.ts'

const place = (id: string, kind: MarketLocation['kind'], parentId: string | null): MarketLocation => {
  return { id, kind, parentId, name: id, description: '' }
}
/**
 * The chain `coast`, `port`, `docks` is what the search for the nearest place climbs.
 */
const locations = [place('coast', 'region', null), place('port', 'city', 'coast'), place('docks', 'area', 'port')]

const map = (id: string, fields: object = {}): MapRecord => mapRecord(id, fields)
const anchor = (locationId: string, x = 0.5) => ({ locationId, x, y: 0.5 })
const pin = (kind: RecordReference['kind'], id: string, fields: object = {}) => {
  return { id: `pin-${id}`, record: { kind, id }, x: 0.1, y: 0.2, visibility: 'party', ...fields }
}
const connected = (...placements: object[]) => ({ connected: { links: [], placements } })

/**
 * `rest` is spread last, so a test can replace parts of the world, such as the tabletop session.
 */
const world = (maps: MapRecord[], rest: Partial<WorldState> = {}) =>
  campaign({
    purses: [purse(), purse({ id: 'spy', name: 'Spy' })],
    shops: [shop({ locationId: 'docks' }), shop({ id: 'far', name: 'Far away', locationId: 'coast' })],
    holdings: [holding({ id: 'inn', name: 'Inn', kind: 'property', purseId: 'spy', locationId: 'port' })],
    journal: {
      market: { ...emptyMarket(), locations, currentLocationId: 'port' },
      world: { ...emptyWorld(), maps, ...rest },
    },
  })
const sack: RecordReference = { kind: 'shop', id: 'shop' }
const ana = player('ana')

/**
 * An exclamation mark stands for an exact spot, so `a!` is a pin and `harbour` merely a map of
 * somewhere around.
 */
const spots = (maps: MapRecord[], viewer: typeof dm | typeof ana = dm, rest?: Partial<WorldState>) =>
  recordSpots(world(maps, rest), sack, viewer).map((spot) => `${spot.map.id}${spot.exact ? '!' : ''}`)

test('a record is found first where it is pinned, and then on the map that shows the nearest place around it', () => {
  const maps = [
    map('city', { anchors: [anchor('port')] }),
    map('atlas', { anchors: [anchor('port')], locationId: 'port', connected: { defaultForLocation: 'local' } }),
    map('harbour', { anchors: [anchor('docks')] }),
    map('b', connected(pin('shop', 'shop'))),
    map('a', connected(pin('shop', 'shop'))),
    map('elsewhere'),
  ]
  // Both pins tie and go by name. `harbour` shows `docks` itself, the nearest place; `atlas` and
  // `city` show `port`, one step further out, and `atlas` is the map that opens for it.
  expect(spots(maps)).toEqual(['a!', 'b!', 'harbour', 'atlas', 'city'])
  // With `b` as the active scene its pin comes before the one on `a`, but the other maps keep
  // their order.
  expect(
    spots(maps, dm, { tabletop: { tvEnabled: false, playerBrowsing: true, camera: null, activeMapId: 'b' } }),
  ).toEqual(['b!', 'a!', 'harbour', 'atlas', 'city'])
  const found = (reference: RecordReference) => classifySpots(recordSpots(world(maps), reference, dm)).kind
  // `docks` is exact on `harbour` and also around `port` on two more maps, which makes several
  // spots.
  expect([found({ kind: 'location', id: 'docks' }), found({ kind: 'shop', id: 'gone' })]).toEqual(['several', 'none'])
  // Only `harbour` is passed here, and a location at its own anchor counts as placed.
  expect(classifySpots(recordSpots(world(maps), { kind: 'location', id: 'docks' }, dm, maps.slice(2, 3))).kind).toBe(
    'placed',
  )
})

test('a pin for the DM hides the record from the whole map', () => {
  const hiding = map('city', { anchors: [anchor('port')], ...connected(pin('shop', 'shop', { visibility: 'dm' })) })
  expect(spots([hiding], ana)).toEqual([])
  // The DM's pin is an exact spot as well, but that it is hidden from players is what gets told.
  expect(classifySpots(recordSpots(world([hiding]), sack, dm)).kind).toBe('dm-only')
  const labels = (viewer: typeof dm | typeof ana) =>
    mapRecordEntries(world([hiding]), hiding, viewer).map(({ label }) => label)
  expect(labels(ana)).not.toContain('The Full Sack')
  // The shop has a pin and also stands within `port`, which the map shows, yet it is listed once.
  expect(labels(dm).filter((label) => label === 'The Full Sack')).toHaveLength(1)
})

test('a map lists what stands there, then its pins and the ways to maps that are open', () => {
  const link = (id: string, targetMapId: string, visibility = 'party') => {
    return { id, targetMapId, label: id, x: 0, y: 0, visibility }
  }
  // The three differ in what can close a way to players: nothing, a hidden target map, and a link
  // meant for the DM.
  const links = [link('Stairs', 'cellar'), link('Trapdoor', 'secret'), link('Hatch', 'cellar', 'dm')]
  // The pin of `lost` has no label and appears in neither list below, while the other goes by the
  // label it carries.
  const placements = [pin('handout', 'lost'), pin('handout', 'torn', { label: 'A torn page' })]
  const city = map('city', { anchors: [anchor('port'), anchor('docks', 0.9)], connected: { links, placements } })
  const table = world([city, map('cellar'), map('secret', { visible: false })])
  const listed = (viewer: typeof dm | typeof ana) =>
    mapEntities(table, city, viewer).map(({ kind, label, point }) => `${kind} ${label} ${point.x}`)
  // The numbers tell which anchor was used: 0.5 for `port` and 0.9 for `docks`. The shop in
  // `coast` is missing, as the map has no anchor for that place.
  expect(listed(dm)).toEqual([
    'Property Inn 0.5',
    'Shop The Full Sack 0.9',
    'Character Ana 0.5',
    'Character Spy 0.5',
    'Handout A torn page 0.1',
    'Map Stairs 0',
    'Map Trapdoor 0',
    'Map Hatch 0',
    'Location port 0.5',
    'Location docks 0.9',
  ])
  // The party's city doesn't reach the docks' own shops, and the inn is somebody else's.
  expect(listed(ana)).toEqual([
    'Character Ana 0.5',
    'Character Spy 0.5',
    'Handout A torn page 0.1',
    'Map Stairs 0',
    'Location port 0.5',
    'Location docks 0.9',
  ])
})

test('players open what the DM shares, and only the scene while browsing is off', () => {
  const maps = [map('a', { tabletop: { playerMovement: true } }), map('b'), map('c', { visible: false })]
  const open = (activeMapId: string | null, playerBrowsing: boolean, viewer: typeof dm | typeof ana = ana) =>
    accessibleMaps(world(maps, { tabletop: { tvEnabled: false, camera: null, activeMapId, playerBrowsing } }), viewer)
      .map(({ id }) => id)
      .join('')
  // Browsing matters only once a scene is active: with none, players get both visible maps even
  // while it is off. The DM gets the hidden map `c` too.
  expect([open(null, false), open('b', true), open('b', false), open('b', false, dm)]).toEqual(['ab', 'ab', 'b', 'abc'])
})

test('the best map for a record is one that shows it, then one of its place, then the table’s scene', () => {
  const best = (...maps: MapRecord[]) => bestMapForRecord(world(maps), sack, maps)?.id
  const [other, own] = [map('other'), map('own', { locationId: 'port' })]
  expect(best()).toBeUndefined()
  expect(best(other)).toBe('other')
  // No map belongs to `docks`, where the shop is, so the search climbs to `port` and finds `own`.
  expect(best(other, own)).toBe('own')
  // A map chosen for any purpose, here `battle`, goes before one that merely comes earlier in the
  // list.
  expect(best(other, own, map('usual', { locationId: 'port', connected: { defaultForLocation: 'battle' } }))).toBe(
    'usual',
  )
  // A map that shows a place around the shop wins over the maps of `port`, even though `coast` is
  // the outermost place.
  expect(best(other, own, map('shows', { anchors: [anchor('coast')] }))).toBe('shows')
  expect(mapRecordLink('a b', sack, 'place')).toBe('/maps?map=a%20b&place=shop%3Ashop')
})

test('players use what is within their reach', () => {
  const table = world([])
  const uses = (kind: RecordReference['kind'], id: string, viewer: object = {}) =>
    recordAccessible(table, { kind, id }, { ...ana, ...viewer })
  // From `port` the party reaches the shop in `coast` around it, but not the one in `docks` inside
  // it.
  expect(uses('shop', 'far')).toBe(true)
  expect(uses('shop', 'far', { shopIds: [] })).toBe(false)
  expect(uses('shop', 'shop')).toBe(false)
  expect(uses('property', 'inn')).toBe(false)
  // The fields passed here replace those of `ana`, who now has the owner's purse.
  expect(uses('property', 'inn', { purseIds: ['spy'] })).toBe(true)
  expect(uses('handout', 'gone', { role: 'dm' })).toBe(false)
})
