/*
 * Checks who sees which properties and what the filters find, all on one small campaign. `found`
 * runs the full chain: visible properties, their search words, then the filters laid over the
 * seat's starting ones. The party is in the town, which lies in the dale, so the Port in the far
 * region is out of reach.
 */
import { expect, test } from 'vitest'
import type { MarketLocation } from '#model/records/places/market-location.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import type { Listing } from '#model/records/trade/listing.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { findListings, type ListingFilters, startingFilters, visibleProperties, withWords } from './find-listings.ts'

const place = (id: string, kind: MarketLocation['kind'], parentId: string | null): MarketLocation => ({
  id,
  kind,
  parentId,
  name: id,
  description: '',
})
const house = (id: string, more: Partial<Listing> = {}): Listing => ({
  id,
  name: id,
  kind: 'property',
  copper: 100_000,
  quantity: 1,
  notes: '',
  ...more,
})
/**
 * Two prices sit on a border: the Tower costs exactly what the purse holds, and the Barn is one
 * copper above 1,000 gp. The cart is no property and must not be found by anyone.
 */
const table = campaign({
  purses: [purse({ copper: 50_000 })],
  listings: [
    house('Tower', { locationId: 'dale', copper: 50_000 }),
    house('Inn', { locationId: 'town', property: { type: 'inn', condition: 'ready', features: ['Walled garden'] } }),
    house('Barn', { copper: 100_001, status: 'reserved' }),
    house('Ruin', { status: 'reserved', quantity: 0 }),
    house('Keep', { status: 'withdrawn' }),
    house('Port', { locationId: 'far' }),
    { id: 'cart', name: 'Cart', kind: 'item', copper: 1, quantity: 1, notes: '' },
  ],
  journal: {
    market: {
      locations: [place('dale', 'region', null), place('town', 'town', 'dale'), place('far', 'region', null)],
      currentLocationId: 'town',
    },
  },
})
const dm = { role: 'dm', purseIds: [] } as const
const player = { role: 'player', purseIds: ['ana'] } as const

/**
 * The first purse is the buyer for both seats, so affordability is measured for the DM too.
 */
function found(filters: Partial<ListingFilters>, seat: typeof dm | typeof player = dm) {
  const listed = withWords(visibleProperties(table, seat), readMarket(table.journal.market))
  const all = { ...startingFilters(seat.role === 'dm'), ...filters }
  return findListings(listed, all, { table, seat, buyer: table.purses[0] }).map(({ listing }) => listing.id)
}

test('a player sees what is within reach and neither sold nor withdrawn', () => {
  expect(found({ availability: 'all' }, player)).toEqual(['Barn', 'Inn', 'Tower'])
  // Switching the reach filter off does not bring the Port back, as `visibleProperties` has
  // already left it out for a player. The Barn has no location and still counts as within reach.
  expect(found({ availability: 'all', isWithinReach: false }, player)).toEqual(['Barn', 'Inn', 'Tower'])
})

// At 100,000 copper, Keep and Ruin just fit '1000 gp', while the Barn misses by one. A price that
// cannot be read finds nothing. Port and Tower have no particulars and so count as 'other'. Inn
// and Port cost the same, so they stay in order of name whichever way prices are sorted.
test.each<[Partial<ListingFilters>, string[]]>([
  [{}, ['Inn', 'Port', 'Tower']],
  [{ availability: 'reserved' }, ['Barn']],
  [{ availability: 'sold' }, ['Ruin']],
  [{ availability: 'withdrawn' }, ['Keep']],
  [{ isWithinReach: true }, ['Inn', 'Tower']],
  [{ upTo: '1000 gp', availability: 'all', locationId: 'campaignwide' }, ['Keep', 'Ruin']],
  [{ upTo: 'much' }, []],
  [{ locationId: 'dale' }, ['Inn', 'Tower']],
  [{ type: 'other' }, ['Port', 'Tower']],
  [{ condition: 'ready' }, ['Inn']],
  [{ isAffordable: true }, ['Tower']],
  [{ search: ' GARDEN ' }, ['Inn']],
  [{ search: 'dale / town' }, ['Inn']],
  [{ sort: 'low' }, ['Tower', 'Inn', 'Port']],
  [{ sort: 'high' }, ['Inn', 'Port', 'Tower']],
])('the DM finds by %j', (filters, names) => {
  expect(found(filters)).toEqual(names)
})
