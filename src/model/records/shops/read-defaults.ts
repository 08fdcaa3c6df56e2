import { clamp } from '../../base/clamp.ts'
import { type Shop, shopCategories, shopWealths } from './shop.ts'
import { rarities, type StockLine } from './stock-line.ts'

function oneOf<T extends string>(value: unknown, options: readonly T[], usual: T): T {
  return options.find((option) => option === value) ?? usual
}

/** A stored shop with the defaults that its prices need; older campaigns lack some of them. */
export function normalizeShop(shop: Shop): Shop {
  return {
    ...shop,
    wealth: oneOf(shop.wealth, shopWealths, 'modest'),
    category: oneOf(shop.category, shopCategories, 'general'),
    priceScale: clamp(shop.priceScale ?? 1, 0.25, 3, 1),
    sellRate: clampShopRate(shop.sellRate),
    buyRate: clampShopRate(shop.buyRate),
  }
}

function clampShopRate(rate: number): number {
  return clamp(rate, 0, 5, 1)
}

export function normalizeStockLine(line: StockLine): StockLine {
  return {
    ...line,
    rarity: oneOf(line.rarity, rarities, 'common'),
    baseCopper: line.baseCopper > 0 ? line.baseCopper : line.copper,
  }
}
