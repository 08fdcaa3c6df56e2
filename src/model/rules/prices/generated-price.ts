/*
 * Prices an invented item from its rarity's base copper, its category's factor and a random
 * spread, rounded once and at least 1 cp.
 */
import { Exact } from '../../base/money/exact.ts'
import type { Rarity } from '../../records/shops/stock-line.ts'
import type { MarketCategory } from '../../records/trade/market-category.ts'
import type { RandomSource } from '../names/random-source.ts'

const rarityBaseCopper: Readonly<Record<Rarity, number>> = { common: 18, uncommon: 180, rare: 2200, magic: 14_000 }

const categoryBaseFactors: Readonly<Record<MarketCategory, number>> = {
  provisions: 0.45,
  smith: 1.1,
  cloth: 0.8,
  apothecary: 0.9,
  inn: 0.7,
  general: 0.85,
  curios: 1.5,
  stable: 1,
  scribe: 0.75,
  jewels: 1.8,
}

/** A believable base price for a made-up item. */
export function generatedBaseCopper(category: MarketCategory, rarity: Rarity, random: RandomSource): number {
  // A random number from 0 up to 1 gives a spread from 0.75 up to 1.25. At 0.5 a rare smith item
  // costs 2200 × 1.1 × 1 = 2420 cp.
  const spread = 0.75 + random() * 0.5
  return Math.max(1, Exact.of(rarityBaseCopper[rarity]).times(categoryBaseFactors[category]).times(spread).round())
}
