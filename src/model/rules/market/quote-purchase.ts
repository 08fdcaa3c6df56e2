import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Holding } from '../../records/items/holding.ts'
import type { Shop } from '../../records/shops/shop.ts'
import type { StockLine } from '../../records/shops/stock-line.ts'
import { blackMarketMarkupMode } from '../prices/black-market.ts'
import { listPriceDerivation } from '../prices/list-price-derivation.ts'
import type { Negotiator, PriceBreakdown } from '../prices/price-breakdown.ts'
import { shopPriceBreakdown } from '../prices/shop-price-breakdown.ts'
import { type ShopRules, shopRules } from '../prices/shop-rules.ts'
import { stockCategory } from './merchant-buys.ts'
import { playerPayouts } from './quote-sale.ts'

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
  rules: ShopRules = shopRules(table, shop),
): PriceBreakdown {
  const { eventsFor, factions } = rules
  const listDerivation = listPriceDerivation(shop, line, table.realm)
  return shopPriceBreakdown(shop, line.copper, negotiator?.cha ?? null, quantity, {
    events: eventsFor(stockCategory(line, shop)),
    factions,
    markup: blackMarketMarkupMode(table.journal),
    ...(negotiator && { negotiator }),
    ...(negotiator?.percent && { least: playerPayouts(shop, rules)(asGoods(line, shop)) }),
    ...(listDerivation && { listDerivation }),
  })
}

/** One of a line, as its buyer would bring it back. */
function asGoods(line: StockLine, shop: Shop): Holding {
  const { id, name, copper: unitCopper, notes, service } = line
  const category = stockCategory(line, shop)
  return { id, purseId: '', name, kind: 'item', quantity: 1, unitCopper, notes, category, ...(service && { service }) }
}
