/*
 * Pins down how listings and the stored trade economy are read: what passes unchanged, which gaps
 * are filled and what a refusal says. Listings go through `parseOrRefuse`, the economy through
 * `readTradeEconomy`. A refused case differs from a valid record in one place, which ties its
 * sentence to that one rule.
 */
import { describe, expect, test } from 'vitest'
import { parseOrRefuse } from '../../base/refusal.ts'
import { listingSchema, listingStatusLabel } from './listing.ts'
import { readTradeEconomy } from './trade-economy.ts'

describe('listings', () => {
  const item = { id: 'lamp', name: 'Lamp', kind: 'item', copper: 500, quantity: null, notes: '' }
  const house = { ...item, kind: 'property', status: 'reserved', property: { type: 'inn', rooms: 4, view: 'harbour' } }

  test('read whole, with fields of other versions', () => {
    expect(parseOrRefuse(listingSchema, item)).toEqual(item)
    // `view` has to survive as well: a property that lost it would no longer equal the input.
    expect(parseOrRefuse(listingSchema, house)).toEqual(house)
  })

  test.each([
    [{ ...item, status: 'available' }, 'Property details belong to a property listing.'],
    [{ ...house, kind: 'item' }, 'Property details belong to a property listing.'],
    [{ ...house, property: { type: 'cave' } }, '"property.type" must be one of'],
    [
      { ...house, property: { type: 'inn', images: ['javascript:alert(1)'] } },
      'A picture must be a PNG, JPEG or WebP file.',
    ],
    [{ ...item, quantity: -1 }, '"quantity" must be at least 0.'],
  ])('%j is refused', (listing, sentence) => {
    expect(() => parseOrRefuse(listingSchema, listing)).toThrow(sentence)
  })

  // A quantity of 0 outweighs the status, so a reserved listing with none left is sold out. Null
  // doesn't count as 0: there the status decides, and without one the listing is for sale.
  test.each([
    [0, 'reserved', 'Sold out'],
    [null, 'reserved', 'Reserved'],
    [2, 'withdrawn', 'Withdrawn'],
    [null, undefined, 'For sale'],
  ] as const)('%s left and %s: %s', (quantity, status, label) => {
    expect(listingStatusLabel({ quantity, status })).toBe(label)
  })
})

describe('the trade economy', () => {
  // Sits right on its limits: stock is 10 of 10 and the buyback equals the price of 20. One more
  // of either, 11 or 21, is enough for the refusals below.
  const offer = {
    commodityId: 'salt',
    stock: 10,
    targetStock: 10,
    capacity: 10,
    supply: 100,
    demand: 100,
    askCopper: 20,
    bidCopper: 20,
  }
  const withOffer = (fields: object) => ({
    exchanges: [
      {
        id: 'port',
        name: 'Port',
        locationId: null,
        purseId: 'treasury',
        open: true,
        visible: true,
        offers: [{ ...offer, ...fields }],
      },
    ],
  })

  test('is switched off until somebody sets it up', () => {
    // Undefined gives way to the frozen empty economy. Its settings were parsed from `{}`, so they
    // show the default of each field.
    expect(readTradeEconomy(undefined)).toEqual({
      settings: {
        enabled: false,
        mode: 'classic',
        volatility: 20,
        hardshipChance: 20,
        hardshipTypes: ['shortage', 'roads'],
        minMultiplier: 0.25,
        maxMultiplier: 4,
        bidRateBps: 6000,
        feedback: 25,
      },
      epoch: 0,
      commodities: [],
      exchanges: [],
      receipts: [],
    })
  })

  test('fills in what an offer lacks, and then leaves it alone', () => {
    const economy = readTradeEconomy(withOffer({}))
    expect(economy.exchanges[0]).toMatchObject({ notes: '', offers: [{ lockPrice: false, lockStock: false }] })
    // `toBe` asks for the same object: reading a complete economy must not copy it.
    expect(readTradeEconomy(economy)).toBe(economy)
    // Equal limits are allowed: a minimum of 4 meets the default maximum of 4. The 5 in the cases
    // below is within the multiplier's own range, so it takes the comparison of both to refuse it.
    expect(readTradeEconomy({ settings: { minMultiplier: 4 } }).settings.maxMultiplier).toBe(4)
  })

  const misfit = 'Stock must fit capacity and the buyback price must not exceed the selling price.'
  test.each([
    ['a buyback above the price', withOffer({ bidCopper: 21 }), misfit],
    ['more stock than room', withOffer({ stock: 11 }), misfit],
    ['prices upside down', { settings: { minMultiplier: 5 } }, 'Minimum price must not exceed maximum price.'],
    ['a field that nobody knows', { weather: 'rain' }, 'fields that don’t belong there: weather'],
  ])('%s is refused', (_, economy, sentence) => {
    expect(() => readTradeEconomy(economy)).toThrow(sentence)
  })
})
