import type { MarketCategory } from '../../records/trade/market-category.ts'
import type { ShopWealth } from '../../records/shops/shop.ts'
import type { Rarity } from '../../records/shops/stock-line.ts'

export const wealthFactors: Readonly<Record<ShopWealth, number>> = { poor: 0.55, modest: 1, rich: 1.65, princely: 2.75 }

/** How far a rarity rises above the common price, before the realm's scarcity scales it. */
export const rarityAdders: Readonly<Record<Rarity, number>> = { common: 0, uncommon: 0.25, rare: 0.7, magic: 1.35 }

/** The share of an item's value that a new shop pays, by its wealth. */
export const defaultBuyRates: Readonly<Record<ShopWealth, number>> = {
  poor: 0.3,
  modest: 0.5,
  rich: 0.6,
  princely: 0.75,
}

interface CategoryPressure {
  /** By season: Winter, Spring, Summer, Harvest, Autumn. */
  seasons: readonly [number, number, number, number, number]
  shortage: number
  war: number
  plague: number
  roads: number
}

/** How the season and the realm's troubles press on each category. A negative weight makes goods cheaper. */
export const categoryPressures: Readonly<Record<MarketCategory, CategoryPressure>> = {
  provisions: { seasons: [1.5, 1, 0.85, 0.7, 1.2], shortage: 0.45, war: 0.3, plague: 0.25, roads: 0.12 },
  smith: { seasons: [1.05, 1, 1, 1, 1.05], shortage: 0.3, war: 0.55, plague: 0, roads: 0.1 },
  cloth: { seasons: [1.25, 1, 0.9, 1, 1.15], shortage: 0.25, war: 0.1, plague: 0, roads: 0.2 },
  apothecary: { seasons: [1.2, 1, 0.95, 1, 1.15], shortage: 0.35, war: 0.2, plague: 0.6, roads: 0.1 },
  inn: { seasons: [1.3, 1, 0.95, 1.15, 1.05], shortage: 0.15, war: 0.1, plague: -0.3, roads: 0.05 },
  general: { seasons: [1.1, 1, 1, 0.95, 1.05], shortage: 0.2, war: 0.15, plague: 0.05, roads: 0.08 },
  curios: { seasons: [1, 1, 1.05, 1, 1], shortage: 0.05, war: -0.1, plague: 0.2, roads: 0.3 },
  stable: { seasons: [1.35, 1, 1, 0.9, 1.2], shortage: 0.25, war: 0.4, plague: 0.05, roads: 0.05 },
  scribe: { seasons: [1, 1, 1, 1, 1], shortage: 0.1, war: 0.15, plague: 0, roads: 0.15 },
  jewels: { seasons: [1, 1, 1.05, 1.1, 1], shortage: 0, war: -0.15, plague: -0.1, roads: 0.35 },
}
