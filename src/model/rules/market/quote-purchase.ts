import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Shop } from '../../records/shops/shop.ts'
import type { StockLine } from '../../records/shops/stock-line.ts'
import { blackMarketMarkupMode } from '../prices/black-market.ts'
import { listPriceDerivation } from '../prices/list-price-derivation.ts'
import type { Negotiator, PriceBreakdown } from '../prices/price-breakdown.ts'
import { shopPriceBreakdown } from '../prices/shop-price-breakdown.ts'
import { type ShopRules, shopRules } from '../prices/shop-rules.ts'
import { stockCategory } from './merchant-buys.ts'

/** Some of a line of stock, for whoever negotiates. */
export interface PurchaseOffer {
  line: StockLine
  shop: Shop
  quantity?: number
  negotiator?: Negotiator | undefined
}

/**
 * What a shop charges for some of a line of stock. Screens show this very price, and the command charges it; one that no
 * purse could hold is refused.
 */
export function quotePurchase(
  table: CampaignTable,
  { line, shop, quantity = 1, negotiator }: PurchaseOffer,
  { eventsFor, factions }: Pick<ShopRules, 'eventsFor' | 'factions'> = shopRules(table, shop),
): PriceBreakdown {
  const listDerivation = listPriceDerivation(shop, line, table.realm)
  return shopPriceBreakdown(shop, line.copper, negotiator?.cha ?? null, quantity, {
    events: eventsFor(stockCategory(line, shop)),
    factions,
    markup: blackMarketMarkupMode(table.journal),
    ...(negotiator && { negotiator }),
    ...(listDerivation && { listDerivation }),
  })
}
