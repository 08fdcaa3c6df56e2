/*
 * Checks how many goods a generated shop carries, which ones it may carry, and how many units each
 * has. The goods helper makes uniform catalog items and stock runs the generator with a default
 * wish, so a test names only what it varies. Random numbers come from a seed or from a fixed list,
 * which makes each result repeatable.
 */
import { describe, expect, test } from 'vitest'
import type { Rarity } from '#model/records/shops/stock-line.ts'
import { seededRandom } from '#model/rules/names/seeded-random.ts'
import type { CatalogItem } from './catalog-item.ts'
import { StockGenerator, type StockWish } from './stock-generator.ts'

/**
 * The given fields are spread last and so win over the defaults, also for the name: goods made
 * with a name all share it.
 */
const goods = (count: number, fields: Partial<CatalogItem> = {}): CatalogItem[] =>
  Array.from({ length: count }, (_, index) => ({
    id: `${fields.rarity ?? 'common'}-${index}`,
    name: `Good ${index}`,
    category: 'general',
    rarity: 'common',
    baseCopper: 100,
    notes: '',
    origin: 'hand',
    service: false,
    ...fields,
  }))

const all = { common: true, uncommon: true, rare: true, magic: true }

/**
 * The default source is made anew from the same seed on each call, so tests don't affect one
 * another's numbers.
 */
const stock = (catalog: readonly CatalogItem[], wish: Partial<StockWish> = {}, random = seededRandom(3)) =>
  StockGenerator(
    catalog,
    {
      category: 'general',
      wealth: 'modest',
      priceScale: 1,
      flags: all,
      selection: 'suggested',
      itemCount: 50,
      depth: 1,
      realm: undefined,
      ...wish,
    },
    random,
  )

// A modest shop wants 7 common goods. Of 10 it takes 7; of exactly 7 it leaves out one or two,
// which gives 6 or 5. With 2 there, just one can be left out, and a single good is kept.
test.each([
  { available: 10, wealth: 'modest', carried: [7] },
  { available: 7, wealth: 'modest', carried: [5, 6] },
  { available: 3, wealth: 'princely', carried: [1, 2] },
  { available: 2, wealth: 'modest', carried: [1] },
  { available: 1, wealth: 'modest', carried: [1] },
  { available: 0, wealth: 'modest', carried: [0] },
] as const)('a $wealth shop carries $carried of $available goods', ({ available, wealth, carried }) => {
  // Forty seeds are run so that both outcomes of the draw turn up where two are possible.
  const counts = Array.from({ length: 40 }, (_, seed) => stock(goods(available), { wealth }, seededRandom(seed)).length)
  expect([...new Set(counts)].toSorted()).toEqual(carried)
})

test('numbers are drawn for the shuffle, then for what is left out, then for each line that needs units', () => {
  // Three numbers shuffle four goods and the fourth leaves out just one. Good 1 then has 10 ×
  // (0.85 + 0.999 × 0.3), about 11.5 but just below it, so 11; Good 2 has 10 × 0.85 = 8.5, rounded
  // up to 9. The service draws none.
  const numbers = [0, 0.9, 0, 0, 0.999, 0]
  const random = () => numbers.shift() ?? Number.NaN
  // Shuffled: 1, Shave, 2, 0. One of the four is left out, and the last two numbers are the units of 1 and 2.
  const lines = stock([...goods(3), ...goods(1, { name: 'Shave', service: true })], {}, random)
  expect(lines.map(({ name, quantity }) => [name, quantity])).toEqual([
    ['Good 1', 11],
    ['Good 2', 9],
    ['Shave', null],
  ])
  expect(numbers).toEqual([])
})

describe('what a shop may carry', () => {
  const catalog = [
    ...(['common', 'uncommon', 'rare', 'magic'] as Rarity[]).flatMap((rarity) => goods(2, { rarity })),
    ...goods(1, { category: 'inn', name: 'Bed', service: true }),
  ]
  test.each([
    [{}, 8],
    [{ category: 'mixed' }, 9],
    [{ category: 'inn' }, 1],
    [{ maxRarity: 'uncommon' }, 4],
    [{ flags: { ...all, common: false }, maxRarity: 'uncommon' }, 2],
    [{ flags: { common: false, uncommon: false, rare: false, magic: false } }, 0],
    [{ selection: 'count', itemCount: 3 }, 3],
  ] satisfies [Partial<StockWish>, number][])('%j: %i lines', (wish, count) => {
    // The wish comes after the selection, so the last row replaces 'all' with 'count'.
    expect(stock(catalog, { selection: 'all', ...wish })).toHaveLength(count)
  })
})

test('a service is always to be had, and says so; goods have the units that were asked for', () => {
  const catalog = [...goods(1), ...goods(1, { name: 'Shave', service: true })]
  const units = (quantity?: number | null) =>
    stock(catalog, { selection: 'all', quantity }).map((line) => [line.quantity, line.notes])
  expect(units(0)).toEqual([
    [0, ''],
    [null, 'Service'],
  ])
  expect(units(null)).toEqual([
    [null, ''],
    [null, 'Service'],
  ])
  expect(() => units(1.5)).toThrow('Enter a whole, nonnegative stock quantity.')
  expect(() => stock(catalog, { selection: 'count', itemCount: 0 })).toThrow(
    'Enter a positive whole number of item types.',
  )
})
