import { clamp } from '../../base/clamp.ts'
import type { ShopWealth } from '../../records/shops/shop.ts'
import type { Rarity } from '../../records/shops/stock-line.ts'
import { categoryPressures, rarityAdders, wealthFactors } from './price-tables.ts'
import { isMarketCategory, type MarketCategory } from '../../records/trade/market-category.ts'
import { normalizeRealm, seasonName } from './realm-conditions.ts'

interface ListPriceInput {
  wealth: ShopWealth
  rarity: Rarity
  priceScale: number
  category: MarketCategory
  /** Any stored realm. */
  realm: unknown
}

/** Everything that makes a list price, in the order in which it applies. */
interface ListPriceFactors {
  wealth: number
  rarity: number
  priceScale: number
  inflation: number
  season: number
  seasonName: string
  shortage: number
  war: number
  plague: number
  roads: number
  /** What the limits of the category's pressure took away; exactly 1 when they didn't act. */
  pressureLimit: number
  copper: number
}

/** What a shop lists an item at: a base price times every factor, rounded once, and never free. */
export function listPrice(baseCopper: number, input: ListPriceInput): number {
  const realm = normalizeRealm(input.realm)
  const exact =
    baseCopper *
    wealthFactors[input.wealth] *
    (1 + rarityAdders[input.rarity] * realm.scarcity) *
    priceScaleFactor(input.priceScale) *
    realm.inflation *
    categoryFactor(input.category, realm)
  return Math.max(1, Math.round(exact))
}

/** How the season and the realm's troubles move a category's prices, from 0.35 to 4. */
export function categoryFactor(category: MarketCategory, realm: unknown): number {
  return limited(pressureOf(category, realm).product)
}

export function listPriceFactors(baseCopper: number, input: Omit<ListPriceInput, 'category'> & { category: string }) {
  if (!isMarketCategory(input.category)) return undefined
  const realm = normalizeRealm(input.realm)
  const { product, ...pressures } = pressureOf(input.category, realm)
  return {
    wealth: wealthFactors[input.wealth],
    rarity: 1 + rarityAdders[input.rarity] * realm.scarcity,
    priceScale: priceScaleFactor(input.priceScale),
    inflation: realm.inflation,
    ...pressures,
    seasonName: seasonName(realm.season),
    pressureLimit: limited(product) / product,
    copper: listPrice(baseCopper, { ...input, category: input.category }),
  } satisfies ListPriceFactors
}

function pressureOf(category: MarketCategory, value: unknown) {
  const realm = normalizeRealm(value)
  const weights = categoryPressures[category]
  const season = weights.seasons[realm.season] ?? 1
  const shortage = 1 + realm.shortage * weights.shortage
  const war = 1 + realm.war * weights.war
  const plague = 1 + realm.plague * weights.plague
  const roads = 1 + (1 - realm.roads) * weights.roads
  return { season, shortage, war, plague, roads, product: season * shortage * war * plague * roads }
}

function limited(pressure: number): number {
  return clamp(pressure, 0.35, 4, 1)
}

function priceScaleFactor(priceScale: number): number {
  return clamp(priceScale, 0.25, 3, 1)
}
