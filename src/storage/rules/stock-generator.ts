import { clamp } from '#model/base/clamp.ts'
import { must } from '#model/base/refusal.ts'
import type { Shop, ShopWealth } from '#model/records/shops/shop.ts'
import { rarities, type Rarity, type StockLine } from '#model/records/shops/stock-line.ts'
import type { RandomSource } from '#model/rules/names/random-source.ts'
import { rarityWithinCap } from '#model/rules/settlements/settlement-limits.ts'
import { compareNames } from '#model/base/compare-names.ts'
import type { CatalogItem } from './catalog-item.ts'
import { stockLineFromCatalog } from './stock-line-from-catalog.ts'

/** How many item types of each rarity a shop keeps when nobody says how many. */
const stockCountsByWealth: Readonly<Record<ShopWealth, Readonly<Record<Rarity, number>>>> = {
  poor: { common: 8, uncommon: 2, rare: 1, magic: 1 },
  modest: { common: 7, uncommon: 4, rare: 2, magic: 1 },
  rich: { common: 5, uncommon: 4, rare: 3, magic: 3 },
  princely: { common: 3, uncommon: 3, rare: 4, magic: 4 },
}

const unitsByRarity: Readonly<Record<Rarity, number>> = { common: 10, uncommon: 4, rare: 2, magic: 1 }
/** Richer shops have fewer of each. */
const unitsByWealth: Readonly<Record<ShopWealth, number>> = { poor: 1.25, modest: 1, rich: 0.75, princely: 0.5 }

export interface StockWish extends Pick<Shop, 'category' | 'wealth' | 'priceScale'> {
  flags: Readonly<Record<Rarity, boolean>>
  /** What the place allows. */
  maxRarity?: Rarity | undefined
  selection: 'suggested' | 'count' | 'all'
  /** For the selection `count`. */
  itemCount: number
  /** How well it is stocked, around 1. */
  depth: number
  /** Units of each good: null for unlimited, undefined for what suits the shop. */
  quantity?: number | null | undefined
  realm: unknown
}

export type PlannedLine = Omit<StockLine, 'id' | 'shopId'>

/** The goods that a shop could have. */
export function matchingGoods(
  catalog: readonly CatalogItem[],
  { category, flags, maxRarity }: Pick<StockWish, 'category' | 'flags' | 'maxRarity'>,
): CatalogItem[] {
  return catalog.filter(
    (item) =>
      flags[item.rarity] &&
      rarityWithinCap(item.rarity, maxRarity) &&
      (category === 'mixed' || item.category === category),
  )
}

/**
 * Stocks a shop from the catalog, by name. The same numbers give the same stock only as long as they are drawn in this
 * order: the shuffle, then rarity by rarity what is left out, and the units of each line.
 */
export function StockGenerator(catalog: readonly CatalogItem[], wish: StockWish, random: RandomSource): PlannedLine[] {
  const { wealth, selection, itemCount, quantity, realm } = wish
  must(
    quantity === undefined || quantity === null || (Number.isSafeInteger(quantity) && quantity >= 0),
    'Enter a whole, nonnegative stock quantity.',
  )
  must(
    selection !== 'count' || (Number.isSafeInteger(itemCount) && itemCount >= 1),
    'Enter a positive whole number of item types.',
  )
  const depth = clamp(wish.depth, 0.35, 1.8, 1)
  const lineOf = (item: CatalogItem): PlannedLine => {
    const units = quantity === undefined ? suggestedQuantity(item, wealth, depth, random) : quantity
    return { ...stockLineFromCatalog(item, wish, realm, units), notes: item.notes || (item.service ? 'Service' : '') }
  }
  const pool = shuffleWith(matchingGoods(catalog, wish), random)
  const lines =
    selection === 'suggested'
      ? rarities.flatMap((rarity) => {
          const goods = pool.filter((item) => item.rarity === rarity)
          return goods.slice(0, typesToCarry(goods.length, stockCountsByWealth[wealth][rarity], random)).map(lineOf)
        })
      : pool.slice(0, selection === 'all' ? undefined : itemCount).map(lineOf)
  return lines.toSorted((a, b) => compareNames(a.name, b.name))
}

/** No shop has everything: of two kinds or more, one or two are missing. */
function typesToCarry(available: number, wanted: number, random: RandomSource): number {
  if (available < 2 || wanted < available) return wanted
  return available - 1 - Math.floor(random() * Math.min(2, available - 1))
}

function suggestedQuantity(
  { service, rarity }: CatalogItem,
  wealth: ShopWealth,
  depth: number,
  random: RandomSource,
): number | null {
  if (service) return null
  return Math.max(1, Math.round(unitsByRarity[rarity] * unitsByWealth[wealth] * depth * (0.85 + random() * 0.3)))
}

/** Fisher–Yates. */
function shuffleWith<T>(list: readonly T[], random: RandomSource): T[] {
  const shuffled = [...list]
  for (let last = shuffled.length - 1; last > 0; last -= 1) {
    const other = Math.floor(random() * (last + 1))
    const moved = shuffled[last] as T
    shuffled[last] = shuffled[other] as T
    shuffled[other] = moved
  }
  return shuffled
}
