import { clamp } from '../../base/clamp.ts'
import { Exact } from '../../base/money/exact.ts'
import { remembered } from '../../base/remembered.ts'
import type { RealmConditions } from '../../records/realm.ts'
import type { ShopWealth } from '../../records/shops/shop.ts'
import type { Rarity } from '../../records/shops/stock-line.ts'
import { categoryPressures, rarityAdders, wealthFactors } from './price-tables.ts'
import { isMarketCategory, marketCategories, type MarketCategory } from '../../records/trade/market-category.ts'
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
  const exact = Exact.of(baseCopper)
    .times(wealthFactors[input.wealth])
    .times(risenBy(rarityAdders[input.rarity], realm.scarcity))
    .times(priceScaleFactor(input.priceScale))
    .times(realm.inflation)
    .times(categoryFactor(input.category, realm))
  return Math.max(1, exact.round())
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
    rarity: risenBy(rarityAdders[input.rarity], realm.scarcity),
    priceScale: priceScaleFactor(input.priceScale),
    inflation: realm.inflation,
    ...pressures,
    seasonName: seasonName(realm.season),
    pressureLimit: limited(product) / product,
    copper: listPrice(baseCopper, { ...input, category: input.category }),
  } satisfies ListPriceFactors
}

/** Once for each realm, since whole shops are priced at once. */
const pressuresIn = remembered(
  (realm: RealmConditions) => new Map(marketCategories.map((category) => [category, pressureIn(realm, category)])),
)

function pressureOf(category: MarketCategory, value: unknown) {
  const realm = normalizeRealm(value)
  return pressuresIn(realm).get(category) ?? pressureIn(realm, category)
}

function pressureIn(realm: RealmConditions, category: MarketCategory) {
  const weights = categoryPressures[category]
  const season = weights.seasons[realm.season] ?? 1
  const shortage = risenBy(weights.shortage, realm.shortage)
  const war = risenBy(weights.war, realm.war)
  const plague = risenBy(weights.plague, realm.plague)
  const roads = risenBy(weights.roads, Exact.of(1).plus(-realm.roads))
  const product = Exact.of(season).times(shortage).times(war).times(plague).times(roads).value()
  return { season, shortage, war, plague, roads, product }
}

/** What 1 becomes when it rises by so much for each level. */
function risenBy(weight: number, level: number | Exact): number {
  return weight === 0 || level === 0 ? 1 : Exact.of(weight).times(level).plus(1).value()
}

function limited(pressure: number): number {
  return clamp(pressure, 0.35, 4, 1)
}

function priceScaleFactor(priceScale: number): number {
  return clamp(priceScale, 0.25, 3, 1)
}
