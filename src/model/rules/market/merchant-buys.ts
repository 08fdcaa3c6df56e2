import type { Actor } from '../../records/actor.ts'
import type { Holding } from '../../records/items/holding.ts'
import type { Shop } from '../../records/shops/shop.ts'
import type { StockLine } from '../../records/shops/stock-line.ts'
import { marketCategoryOf } from '../../records/trade/market-category.ts'
import { defaultItemCategory, toldCategory, toldValue } from '../items/told-holding.ts'

/** A service is done, not owned: it makes no holding and can't be sold again. */
export function isServiceHolding(goods: Pick<Holding, 'service' | 'notes'>): boolean {
  return goods.service === true || goods.notes.trim().toLowerCase() === 'service'
}

/** The share of its rate at which a merchant still buys what isn't on its list; 0 when it doesn't. */
export function offListPercent(shop: Pick<Shop, 'offListPercent'>): number {
  const percent = shop.offListPercent ?? 0
  return Number.isInteger(percent) && percent >= 1 && percent <= 100 ? percent : 0
}

type BuyList = Pick<Shop, 'acceptAnyCategory' | 'acceptedCategories'> & { category?: string }

export function merchantBuysCategory(holding: Goods, shop: BuyList): boolean {
  if (shop.acceptAnyCategory || shop.category === 'mixed') return true
  return isOneOf(holding, shop.acceptedCategories ?? [shop.category])
}

type Goods = Pick<Holding, 'kind' | 'category' | 'unidentified'>

/** As what merchants know it. An item of no kind of theirs, such as loot that nobody sorted, counts as general goods. */
export function tradeCategory(goods: Goods): string | undefined {
  const category = toldCategory(goods)
  return marketCategoryOf(category) ?? (goods.kind === 'property' ? category : defaultItemCategory)
}

/** Whether somebody who looks for goods of these categories finds such there. */
export function isOneOf(goods: Goods, categories: readonly (string | undefined)[]): boolean {
  return categories.includes(toldCategory(goods)) || categories.includes(tradeCategory(goods))
}

/** Why a merchant doesn't buy such goods at all, if so; `role` is whose question it is. */
export function merchantBuysFault(holding: Holding, shop: Shop, role?: Actor['role']): string | undefined {
  if (isServiceHolding(holding)) return 'Services cannot be resold.'
  if (toldValue(holding) === undefined)
    return 'This item is unidentified and its value is unknown. The DM can set a value for it or identify it first.'
  if (!merchantBuysCategory(holding, shop) && offListPercent(shop) === 0)
    return `This merchant does not buy that item category. ${role === 'dm' ? 'Edit the shop’s prices' : 'Ask the DM'} to configure an exception.`
  return undefined
}

export function stockCategory(line: Pick<StockLine, 'category'>, shop: Pick<Shop, 'category'>): string {
  const category = line.category ?? shop.category
  return category === 'mixed' ? 'general' : category
}
