import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { attempt } from '#model/base/refusal.ts'
import type { Actor } from '#model/records/actor.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Holding } from '#model/records/items/holding.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { itemMovableFault } from '#model/rules/items/item-movable.ts'
import { toldValue } from '#model/rules/items/told-holding.ts'
import { merchantBuysCategory, merchantBuysFault, offListPercent } from '#model/rules/market/merchant-buys.ts'
import {
  hasMerchantPurse,
  merchantAffordNotice,
  shopKeeperName,
  showsMerchantPurse,
} from '#model/rules/market/merchant-purse.ts'
import { quoteSaleToShop } from '#model/rules/market/quote-sale.ts'
import { reachObstacle, shopTradeObstacle } from '#model/rules/party/reach.ts'
import type { PriceBreakdown } from '#model/rules/prices/price-breakdown.ts'

interface OfferedLot {
  holding: Holding
  shopId: string
  /** Undefined while no whole number is typed. */
  quantity: number | undefined
  seat: Pick<Actor, 'role' | 'purseIds'>
}

interface SalePreview {
  /** None for goods that the shop won't have at all. */
  quote?: PriceBreakdown
  /** What the payout is made of, in one line. */
  terms: string
  /** Why the shop won't buy, and what else the seller should know. */
  notices: string[]
  isRefused: boolean
}

/** What a shop would pay for some of a lot now, and why it might not. */
export function previewSale(table: CampaignTable, { holding, shopId, quantity, seat }: OfferedLot): SalePreview {
  const { role } = seat
  const shop = findById(table.shops, shopId)
  if (!shop) return { terms: '', notices: [], isRefused: true }
  const price = attempt(() => quoteSaleToShop(table, { holding, shop, quantity: quantity ?? 1, role }))
  const quote = typeof price === 'string' ? undefined : price
  const fault = saleFault(holding, shop, role) ?? (typeof price === 'string' ? price : undefined)
  const afford = !fault && quote && quantity !== undefined ? affordNotice(shop, holding, quote, role) : undefined
  const away = reachObstacle(table, seat, holding.purseId, shop)
  const refusals = [shopTradeObstacle(shop, table) ?? away, fault ?? quote?.refused, afford?.isShort && afford.text]
  const hints = [!fault && quote?.warning, !afford?.isShort && afford?.text]
  return {
    ...(quote && !fault && { quote }),
    terms: termsOf(shop, holding, fault ? undefined : quote),
    notices: [...refusals, ...hints].filter((text) => typeof text === 'string'),
    isRefused: refusals.some(Boolean),
  }
}

/** Why the shop can't have such goods at all, if so. */
export const saleFault = (holding: Holding, shop: Shop, role?: Actor['role']): string | undefined =>
  itemMovableFault(holding) ?? merchantBuysFault(holding, shop, role)

/** Whether the merchant can pay. A player may only be told that it is uncertain, which keeps nobody from trying. */
function affordNotice(shop: Shop, holding: Holding, { unit, total, quantity }: PriceBreakdown, role: 'dm' | 'player') {
  const text = merchantAffordNotice(shop, holding, total, quantity, role)
  if (!text) return undefined
  const isShort = hasMerchantPurse(shop) || shop.merchantAffords?.[holding.id] === 'none'
  const most = hasMerchantPurse(shop) && unit > 0 ? Math.floor(shop.merchantPurse / unit) : 0
  const isTold = most > 0 && showsMerchantPurse(shop, role)
  return { isShort, text: isTold ? `${text} ${shopKeeperName(shop)} can buy up to ${most}.` : text }
}

function termsOf(shop: Shop, holding: Holding, quote: PriceBreakdown | undefined): string {
  const offList = merchantBuysCategory(holding, shop) ? 0 : offListPercent(shop)
  const isLimited = quote?.factors.some(({ key }) => key === 'purchase-limit')
  const value = toldValue(holding)
  const worth = value === undefined ? 'Worth unknown' : `Worth ${formatCopper(value)} each`
  return [
    `${worth}, and this shop pays ${Math.round(shop.buyRate * 100)}%`,
    quote && offList > 0 && ` × ${offList}% (not on its buy list)`,
    isLimited && `, at most ${formatCopper(shop.purchaseLimit ?? 0)} for one item`,
    // Each is rounded by itself: twenty arrows for 5 cp bring more than half of what they are worth.
    quote && quote.quantity > 1 && `: ${formatCopper(quote.unit)} each`,
    '.',
  ]
    .filter(Boolean)
    .join('')
}
