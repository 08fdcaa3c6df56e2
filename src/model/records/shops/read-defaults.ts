/*
 * Fills in the pricing fields that a stored shop or stock line may lack, or pulls them into range.
 * Both normalizers spread the stored record first and set those fields after it, so the rest
 * passes through untouched.
 */
import { clamp } from '../../base/clamp.ts'
import { keepingReader } from '../../base/reader.ts'
import { blankShop, type Shop, shopCategories, shopWealths, type StoredShop } from './shop.ts'
import { rarities, type StockLine, type StoredStockLine } from './stock-line.ts'

/** What lacks nothing stays the very same object. */
const completing = <Stored, Whole>(complete: (stored: Stored) => Whole): ((stored: Stored) => Whole) =>
  keepingReader((stored) => complete(stored as Stored))

/**
 * An unknown value counts as a missing one: the rarity 'very rare' isn't among a stock line's and
 * becomes 'common'.
 */
function oneOf<T extends string>(value: unknown, options: readonly T[], usual: T): T {
  return options.find((option) => option === value) ?? usual
}

/** A stored shop with the defaults that its prices need; older campaigns lack some of them. */
export const normalizeShop = completing((shop: StoredShop): Shop => ({
  ...shop,
  wealth: oneOf(shop.wealth, shopWealths, blankShop.wealth),
  category: oneOf(shop.category, shopCategories, blankShop.category),
  priceScale: clamp(shop.priceScale ?? blankShop.priceScale, 0.25, 3, 1),
  sellRate: clampShopRate(shop.sellRate),
  buyRate: clampShopRate(shop.buyRate),
}))

/**
 * The shop schema sets no upper bound; a rate of 7 becomes 5.
 */
function clampShopRate(rate: number): number {
  return clamp(rate, 0, 5, 1)
}

/**
 * A base price of 0 gives way too: with copper 50, it becomes 50.
 */
export const normalizeStockLine = completing((line: StoredStockLine): StockLine => ({
  ...line,
  rarity: oneOf(line.rarity, rarities, 'common'),
  baseCopper: line.baseCopper && line.baseCopper > 0 ? line.baseCopper : line.copper,
}))
