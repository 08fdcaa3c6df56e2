/*
 * Checks how stored places, services, shop schedules and the journal's markup mode are read or
 * refused, and how a place leads to its path, its city and what is in reach of it. The records
 * near the top and in the middle are shared by several tests, which vary them through spreads and
 * never write to them. That matters because some checks compare identity, and a changed fixture
 * would alter the outcome of later tests.
 */
import { expect, test } from 'vitest'
import { parseOrRefuse } from '../../base/refusal.ts'
import { readJournal } from '../journal/journal.ts'
import { shopScheduleSchema } from '../shops/shop-schedule.ts'
import {
  currentCity,
  isAtMarketLocation,
  locationChain,
  locationLabel,
  locationPathLabel,
  marketForPlayer,
} from './location-chain.ts'
import type { MarketLocation } from './market-location.ts'
import { readMarket } from './market-state.ts'
import { readServices } from './services-state.ts'

/**
 * The name is the id in capitals, so an expected 'DOCKS' proves that a label was built from names
 * and not from ids.
 */
function place(id: string, kind: MarketLocation['kind'], parentId: string | null): MarketLocation {
  return { id, kind, parentId, name: id.toUpperCase(), description: '' }
}

const coast = place('coast', 'region', null)
const port = place('port', 'city', 'coast')
const docks = place('docks', 'area', 'port')
const market = place('market', 'area', 'port')
/**
 * Containers stand before what they contain. The expected lists for players below are in this same
 * order, so reordering these breaks them.
 */
const places = [coast, port, docks, market]
const atDocks = { locations: places, currentLocationId: 'docks' }
const astray = 'Choose a region for a city or town, and a city or town for an area.'

test.each([
  ['two places of one id', [coast, coast], 'Location IDs must be unique.'],
  ['a region within another', [coast, place('x', 'region', 'coast')], astray],
  ['a city in a city', [...places, place('x', 'city', 'port')], astray],
  ['a city on its own', [place('x', 'city', null)], astray],
  ['an area of a region', [coast, place('x', 'area', 'coast')], astray],
  ['an area of nothing there', [place('x', 'area', 'gone')], astray],
  ['a party that is nowhere', [coast], 'The party location no longer exists.'],
])('%s is refused', (_, locations, sentence) => {
  // Only the last row is about the party's location: 'port' is missing from a list that holds just
  // the coast. The other rows use null, so that nothing but the places themselves can cause the
  // refusal.
  const currentLocationId = sentence.startsWith('The party') ? 'port' : null
  expect(() => readMarket({ locations, currentLocationId })).toThrow(sentence)
})

test('places read without fields that nobody knows, and an absent market has none', () => {
  // An unknown field is dropped here, whereas services refuse one, as a later table shows.
  expect(readMarket({ ...atDocks, weather: 'rain' })).toEqual(atDocks)
  expect(readMarket(undefined)).toEqual({ locations: [], currentLocationId: null })
  // Only undefined counts as absent for places; null is refused, unlike for services.
  expect(() => readMarket(null)).toThrow()
})

test('a place is known by all that contain it, and a circle of places ends', () => {
  expect(locationPathLabel(atDocks, 'docks')).toBe('COAST / PORT / DOCKS')
  expect(locationPathLabel(atDocks, null)).toBe('Campaignwide')
  // A second DOCKS makes the bare name ambiguous, so the label has to fall back to the whole path.
  // The list goes straight to the label function and never through the reader, which would refuse
  // an area directly in a region.
  const twins = { ...atDocks, locations: [...places, { ...place('other', 'area', 'coast'), name: 'DOCKS' }] }
  expect([atDocks, twins].map((market) => locationLabel(market, 'docks'))).toEqual(['DOCKS', 'COAST / PORT / DOCKS'])
  expect(currentCity(atDocks)).toBe(port)
  // Each of the two is the other's parent. The chain runs from the outermost place inwards and
  // names each once, so starting at a it gives b, then a, and stops there.
  const [a, b] = [place('a', 'area', 'b'), place('b', 'area', 'a')]
  expect(locationChain({ locations: [a, b], currentLocationId: null }, 'a')).toEqual([b, a])
})

// The three booleans are expected results, in the order of the three calls below. From the docks,
// the port is in reach because it contains them, while the market is only a neighbour. Something
// without a place is in reach in all three cases.
test.each([
  ['docks', true, true, false],
  ['port', true, true, false],
  ['market', false, true, false],
  [undefined, true, true, true],
])('what stands at %s is in reach: from the docks %s, campaignwide %s, on the road %s', (locationId, ...reach) => {
  const anywhere = { ...atDocks, currentLocationId: null }
  // Without a current location everything is in reach, unless the third argument says that the
  // party is on the road: then only what has no place is.
  expect([
    isAtMarketLocation({ locationId }, atDocks),
    isAtMarketLocation({ locationId }, anywhere),
    isAtMarketLocation({ locationId }, anywhere, true),
  ]).toEqual(reach)
})

test('players know the places around them and around what else is theirs', () => {
  const anywhere = { ...atDocks, currentLocationId: null }
  expect(marketForPlayer(atDocks).locations).toEqual([coast, port, docks])
  // The extra id brings in the market together with its containers, which are known already, and
  // none of them appears twice.
  expect(marketForPlayer(atDocks, ['market']).locations).toEqual(places)
  expect(marketForPlayer(anywhere).locations).toEqual(places)
  // On the road the party's own position adds nothing, so only the port and the coast around it
  // remain. What lies inside the port stays unknown.
  expect(marketForPlayer(anywhere, ['port'], true).locations).toEqual([coast, port])
})

const offer = {
  key: 'bed',
  name: 'A bed',
  description: '',
  approved: true,
  priceCopper: 50,
  time: { kind: 'per-night', maxNights: 7 },
  review: 'auto',
  output: { kind: 'record' },
  tiers: [{ key: 'common', name: 'Common room', nightCopper: 50, mealCopper: 10, offered: true }],
}
const inn = {
  id: 'inn',
  kind: 'inn',
  preset: 'blank',
  shopId: 'shop',
  npcId: 'mira',
  name: 'The Anchor',
  description: '',
  offers: [offer],
  rumours: [{ id: 'r', teaser: 'Psst.', text: 'A ghost ship.', priceCopper: 5, once: 'party' }],
}
/**
 * Minute 1439 is the last of a day, 23:59, and so the highest that is accepted; the table of
 * refusals below tries 1440.
 */
const order = {
  id: 'o',
  providerId: 'inn',
  offerKey: 'bed',
  purseId: 'ana',
  request: { beneficiaryPurseIds: ['ana'], units: 2, contributions: [], inn: { tierKey: 'common', meals: 1 } },
  terms: {
    kind: 'inn',
    providerName: 'The Anchor',
    npcId: 'mira',
    npcName: 'Mira',
    shopId: 'shop',
    shopName: 'The Anchor',
    locationId: 'docks',
    placeName: 'Docks',
    offer,
    units: 2,
    beneficiaries: [{ purseId: 'ana', name: 'Ana' }],
    components: [],
    lines: [{ label: '2 nights', copper: 100 }],
    priceCopper: 100,
    review: 'auto',
    workDays: 0,
    settlement: 'city',
  },
  orderedDay: 3,
  orderedMinute: 1439,
  progressDays: 0,
  status: 'active',
  message: '',
  history: [{ at: 1, status: 'active', note: '' }],
}

test('services read as they are, and absent ones are none', () => {
  const services = { providers: [inn], orders: [order] }
  // Identity is checked, not just equality: a valid section comes back as the very object that was
  // passed in.
  expect(readServices(services)).toBe(services)
  expect(readServices(null)).toEqual({ providers: [], orders: [] })
})

// Each row spoils one field of a valid record. The list that a row leaves out defaults to empty,
// so the refusal can only come from the spoilt field.
test.each([
  ['a provider of nothing known', { providers: [{ ...inn, kind: 'bakery' }] }, '"providers.kind" must be one of'],
  ['an offer with a broken key', { providers: [{ ...inn, offers: [{ ...offer, key: 'A bed' }] }] }, 'A key has'],
  ['a rumour without a teaser', { providers: [{ ...inn, rumours: [{ ...inn.rumours[0], teaser: ' ' }] }] }, 'teaser'],
  ['an order past midnight', { orders: [{ ...order, orderedMinute: 1440 }] }, '"orders.orderedMinute" must be at most'],
  ['a strange field', { orders: [{ ...order, tip: 5 }] }, 'tip'],
])('services with %s are refused', (_, services, sentence) => {
  expect(() => readServices(services)).toThrow(sentence)
})

// A cycle of 7 days can't hold both day 0 and day 7, so the first row must fail.
test.each([
  ['a day outside its cycle', [0, 2, 7]],
  ['a day named twice', [1, 1]],
])('a shop that opens on %s is refused', (_, openDays) => {
  const schedule = { cycleDays: 7, restockEveryDays: 0, restockQuantity: 1, lastRestockDay: 0 }
  // The same schedule passes with no opening days at all, which shows that the refusals below come
  // from the days alone.
  expect(parseOrRefuse(shopScheduleSchema, { ...schedule, openDays: [] }).openDays).toEqual([])
  expect(() => parseOrRefuse(shopScheduleSchema, { ...schedule, openDays })).toThrow(
    'Choose distinct opening days within the cycle.',
  )
})

test('a journal reads the markup mode', () => {
  expect(readJournal({ blackMarketMarkup: 'percentages' })).toMatchObject({ blackMarketMarkup: 'percentages' })
  expect(() => readJournal({ blackMarketMarkup: 'secret' })).toThrow()
})
