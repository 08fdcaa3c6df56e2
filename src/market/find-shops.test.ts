/*
 * Checks which shops the DM and the players find, how filters narrow the list and which filters
 * survive a change of seat. Nearly all tests share one small campaign in which the party stands at
 * the docks, inside marlford, inside coast, with isle lying apart. Tests that need another state
 * build a new campaign from that table rather than change it. Most of them run listShops first and
 * compare the shop ids, in order, as one string.
 */
import { expect, test } from 'vitest'
import type { MarketLocation } from '#model/records/places/market-location.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { campaign, shop, stockLine } from '#model/testing/campaign.ts'
import { serviceProvider, serviceTown } from '#model/testing/services.ts'
import { filterShops, listShops, noFilters, offeredFilters, type ShopFilters, withElsewhere } from './find-shops.ts'

const place = (id: string, kind: MarketLocation['kind'], parentId: string | null): MarketLocation => ({
  id,
  kind,
  parentId,
  name: id.toUpperCase(),
  description: '',
})

/**
 * Each shop stands for a case: sack and withheld have no location and so count as reachable from
 * anywhere, anvil is closed but stocked, shade is a black-market vendor, and far lies where the
 * party isn't. The order matters, as the expected strings follow it.
 */
const shops: Shop[] = [
  shop({ id: 'sack', name: 'The Full Sack' }),
  shop({ id: 'anvil', name: 'Anvil', category: 'smith', place: 'Forge Row', locationId: 'marlford', closed: true }),
  shop({ id: 'hull', name: 'The Hull', category: 'mixed', place: 'Quay', locationId: 'docks' }),
  shop({ id: 'shade', name: 'Shade', locationId: 'docks', blackMarket: true }),
  shop({ id: 'far', name: 'Far Away', locationId: 'isle' }),
  shop({ id: 'withheld', name: 'Not in the link' }),
]

const table = campaign({
  shops,
  stock: [stockLine({ shopId: 'hull', name: 'Éclair tin' }), stockLine({ id: 'rope', shopId: 'anvil', name: 'Rope' })],
  journal: {
    market: {
      currentLocationId: 'docks',
      locations: [
        place('coast', 'region', null),
        place('marlford', 'city', 'coast'),
        place('docks', 'area', 'marlford'),
        place('isle', 'region', null),
      ],
    },
  },
})
const groupIds = ['main']
/**
 * Leaves out withheld, the one shop that is missing for players because of their link alone.
 */
const seat = { isDm: false, shopIds: ['sack', 'anvil', 'hull', 'shade', 'far'], groupIds }

const ids = (list: readonly { shop: Shop }[]) => list.map((one) => one.shop.id).join(' ')

test('a shop is found by what is done there for money', () => {
  const inn = serviceProvider('inn')
  const town = serviceTown({ providers: [inn] })
  const listed = listShops(town, town.shops, { isDm: false, shopIds: ['shop'], groupIds })
  expect(listed).toMatchObject([{ services: 'Inn' }])
  expect(filterShops(listed, { ...noFilters, search: 'inn' }, { table: town, groupIds })).toHaveLength(1)
})

test('players find the shops of their link that they can walk to, and black-market vendors only while they are shown', () => {
  expect(ids(listShops(table, shops, seat))).toBe('sack anvil hull')
  const world = { ...emptyWorld(), blackMarketActive: true }
  // Spreading the old journal keeps the locations and the party's place, so the world is all that
  // differs.
  const revealed = campaign({ ...table, journal: { ...table.journal, world } })
  expect(ids(listShops(revealed, shops, seat))).toBe('sack anvil hull shade')
})

test('a shop that is closed and empty is still being set up: only the DM finds it', () => {
  // Without stock, anvil is both closed and empty. Sack and hull are just as empty but open, and
  // stay listed.
  const anvil = campaign({ ...table, stock: [] })
  expect(ids(listShops(anvil, shops, seat))).toBe('sack hull')
  const hidden = listShops(anvil, shops, { ...seat, isDm: true }).filter(({ isHidden }) => isHidden)
  expect(ids(hidden)).toBe('anvil shade')
})

test('where the party is comes first', () => {
  const listed = listShops(table, shops, { ...seat, isDm: true })
  // The divider comes as a plain string among the shops, so it is kept as it is while shops are
  // reduced to their ids.
  const rows = withElsewhere(listed, table, groupIds).map((row) => (typeof row === 'string' ? row : row.shop.id))
  expect(rows.join(' ')).toBe('sack anvil hull shade withheld Elsewhere far')
})

// Searching for "coast / marlford" also finds the shops at the docks, because the searched text
// holds the whole path of a place, while the location filter compares only the shop's own
// locationId. Rope among open shops finds nothing, since the one shop that stocks it is closed.
test.each<[Partial<ShopFilters>, string]>([
  [{}, 'sack anvil hull shade far withheld'],
  [{ state: 'open', category: 'mixed' }, 'hull'],
  [{ state: 'closed' }, 'anvil'],
  [{ where: 'address Quay' }, 'hull'],
  [{ where: 'campaignwide' }, 'sack withheld'],
  // What lies inside a place isn't meant with it.
  [{ where: 'location marlford' }, 'anvil'],
  [{ where: 'reach' }, 'sack anvil hull shade withheld'],
  [{ search: '  ROPE ' }, 'anvil'],
  [{ search: 'éclair' }, 'hull'],
  [{ search: 'coast / marlford' }, 'anvil hull shade'],
  [{ search: 'campaignwide' }, 'sack withheld'],
  [{ search: 'rope', state: 'open' }, ''],
])('the DM finds with %o: %s', (filters, found) => {
  // The DM's empty shopIds do no harm: visitableShops returns every shop to the DM before it looks
  // at them.
  const listed = listShops(table, shops, { isDm: true, shopIds: [], groupIds })
  expect(ids(filterShops(listed, { ...noFilters, ...filters }, { table, groupIds }))).toBe(found)
})

test.each<[Partial<ShopFilters>, isDm: boolean, isOffered: boolean]>([
  [{ state: 'closed' }, true, true],
  [{ state: 'closed' }, false, false],
  [{ where: 'location isle' }, true, true],
  [{ where: 'location isle' }, false, false],
  [{ where: 'reach' }, false, false],
  [{ where: 'address Quay' }, false, true],
  [{ where: 'address Pulled down' }, true, false],
  [{ where: 'location of another campaign' }, true, false],
  [{ category: 'smith' }, false, true],
  [{ category: 'inn' }, true, false],
])('%o sifts only while it can be taken back (DM: %s): %s', (filters, isDm, isOffered) => {
  const listed = listShops(table, shops, { ...seat, isDm })
  const kept = offeredFilters({ ...noFilters, ...filters, search: 'a' }, listed, { table, isDm })
  // A filter that isn't offered falls back to its value in noFilters, as spreading false adds
  // nothing. The search text is kept in every case.
  expect(kept).toEqual({ ...noFilters, ...(isOffered && filters), search: 'a' })
})
