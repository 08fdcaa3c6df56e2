import { attempt, refuse } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Holding } from '../../records/items/holding.ts'
import type { Shop } from '../../records/shops/shop.ts'
import { assertItemMovable } from '../items/item-movable.ts'
import type { PriceBreakdown } from '../prices/price-breakdown.ts'
import { sellPayoutBreakdown } from '../prices/sell-payout-breakdown.ts'
import { type ShopRules, shopRules } from '../prices/shop-rules.ts'
import { merchantBuysFault, tradeCategory } from './merchant-buys.ts'

/** Some of a holding, offered to a shop. */
export interface SaleToShop {
  holding: Holding
  shop: Shop
  quantity?: number
  /** A town's limit refuses no sale of the DM's. */
  role?: 'dm' | 'player'
}

/** What a shop pays for some of a holding. Screens show this very quote, and the command pays it. */
export function quoteSaleToShop(
  table: CampaignTable,
  sale: SaleToShop,
  rules: ShopRules = shopRules(table, sale.shop),
): PriceBreakdown {
  return payout(sale, rules)
}

function payout(
  { holding, shop, quantity = 1, role = 'player' }: SaleToShop,
  { eventsFor, factions, saleLimit }: ShopRules,
): PriceBreakdown {
  return sellPayoutBreakdown(shop, holding.unitCopper, quantity, holding, {
    events: eventsFor(tradeCategory(holding)),
    factions,
    settlementLimit: saleLimit,
    settlementExempt: role === 'dm',
  })
}

/** Why a lot can't be sold to a shop, if so. */
export function shopSaleRefusal(table: CampaignTable, sale: SaleToShop): string | undefined {
  const { holding, shop, role } = sale
  if (holding.kind !== 'item' || holding.deed || holding.property)
    return 'Sell properties one at a time with Sell to shop.'
  if (holding.pool && role !== 'dm')
    return 'This item is in the treasure pool. Only the DM can sell it before it is resolved.'
  const quote = attempt(() => {
    assertItemMovable(holding, true)
    const fault = merchantBuysFault(holding, shop, role) ?? (holding.equipped && 'Unequip this item before selling it.')
    return fault ? refuse(fault) : quoteSaleToShop(table, { ...sale, quantity: 1 })
  })
  if (typeof quote === 'string') return quote
  return quote.refused ?? (quote.unit < 1 ? `${shop.name} pays nothing for this item.` : undefined)
}

/** What a shop pays a player for one unit of a holding; 0 where it doesn't buy. */
export function playerPayouts(shop: Shop, rules: ShopRules): (holding: Holding) => number {
  return (holding) => {
    if (holding.kind !== 'item' || merchantBuysFault(holding, shop)) return 0
    const quote = attempt(() => payout({ holding, shop }, rules))
    return typeof quote === 'string' || quote.refused ? 0 : quote.unit
  }
}
