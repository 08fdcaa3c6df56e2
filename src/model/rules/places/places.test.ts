/*
 * Checks the rules for places on a small tree: a region coast with the cities b and a, and an area
 * docks inside b. The tests cover the exchanges that cities get, how exchange ids are built, where
 * a map shows a place without an anchor, and the limit on an order's history.
 */
import { expect, test } from 'vitest'
import type { MarketLocation } from '../../records/places/market-location.ts'
import type { ServiceOrder } from '../../records/places/service-order.ts'
import { campaign, purse } from '../../testing/campaign.ts'
import { pursesToChoose } from '../party/party-funds.ts'
import { cityExchangeId } from '../trade/city-exchange.ts'
import { ensureCityExchanges } from '../trade/ensure-city-exchanges.ts'
import { locationAnchor } from './location-anchor.ts'
import { setOrderStatus } from './order-status.ts'

const coast: MarketLocation = { id: 'coast', kind: 'region', parentId: null, name: 'Coast', description: '' }
const city = (id: string): MarketLocation => ({ ...coast, id, kind: 'city', parentId: 'coast', name: id })
const docks: MarketLocation = { ...coast, id: 'docks', kind: 'area', parentId: 'b', name: 'Docks' }
const journal = { market: { locations: [coast, city('b'), city('a'), docks], currentLocationId: null } }

test('every city gets one exchange, whatever ids are taken', () => {
  // The purse occupies the id that the treasury of a's exchange would take, so that exchange moves
  // on to the suffix -1 while b keeps the plain id. The region and the area get no exchange.
  const taken = purse({ id: `${cityExchangeId('a')}-treasury` })
  const table = ensureCityExchanges(campaign({ purses: [taken], journal }))
  const exchanges = table.journal.tradeEconomy?.exchanges.map(({ id, locationId }) => [locationId, id])
  expect(exchanges).toEqual([
    ['a', `${cityExchangeId('a')}-1`],
    ['b', cityExchangeId('b')],
  ])
  // A second run finds nothing to add and returns the same table object.
  expect(ensureCityExchanges(table)).toBe(table)
  expect(pursesToChoose(table), 'nobody pays from an exchange’s treasury').toEqual([taken])
})

test('an exchange’s id tells long city ids apart, and is the one that stored campaigns have', () => {
  const long = 'x'.repeat(110)
  // Both ids share their first 110 characters, so the hash at the end has to tell them apart.
  expect(cityExchangeId(`${long}1`)).not.toBe(cityExchangeId(`${long}2`))
  // The 9 are a hyphen and eight hash digits, after at most 100 characters of the city's id.
  expect(cityExchangeId(long)).toHaveLength('city-exchange-'.length + 100 + 9)
  // The published test value of this hash for the text "a".
  expect(cityExchangeId('a')).toBe('city-exchange-a-e40c292c')
})

test('a map shows a place where the nearest place around it is', () => {
  const anchors = ['coast', 'b'].map((locationId) => ({ x: 0, y: 0, locationId }))
  const table = campaign({ journal })
  // Both b and coast surround the docks and have an anchor; b is nearer and wins. City a has none,
  // so it falls back to coast.
  expect(locationAnchor({ anchors }, table, 'docks')?.locationId).toBe('b')
  expect(locationAnchor({ anchors }, table, 'a')?.locationId).toBe('coast')
  expect(locationAnchor({ anchors }, table, null)).toBeUndefined()
})

test('an order’s history stops growing, its status doesn’t', () => {
  const order = { status: 'active', message: '', history: [] } as Partial<ServiceOrder> as ServiceOrder
  // The changes 0 to 49 fill the history. The 51st, with the note 50, still sets status and
  // message but is not recorded.
  for (let change = 0; change < 51; change += 1) setOrderStatus(order, change < 50 ? 'paused' : 'ready', `${change}`, 1)
  expect([order.status, order.message, order.history.length]).toEqual(['ready', '50', 50])
})
