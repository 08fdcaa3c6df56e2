import { findById } from '../../base/index-of-id.ts'
import { must } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { Holding } from '../../records/items/holding.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import type { Shop } from '../../records/shops/shop.ts'
import { tradeCategory } from '../../rules/market/merchant-buys.ts'
import { merchantShortfall, showsMerchantPurse, spendMerchantPurse } from '../../rules/market/merchant-purse.ts'
import { type PurchaseOffer, quotePurchase } from '../../rules/market/quote-purchase.ts'
import { quoteSaleToShop, type SaleToShop } from '../../rules/market/quote-sale.ts'
import { canViewSheet } from '../../rules/party/can-view-sheet.ts'
import { purseStandpoints } from '../../rules/party/group-members.ts'
import { isVendorHidden, reachRefusal, shopVisitable } from '../../rules/party/reach.ts'
import { negotiatorFor } from '../../rules/prices/negotiator.ts'
import type { Negotiator, PriceBreakdown } from '../../rules/prices/price-breakdown.ts'
import { type ShopRules, shopRules } from '../../rules/prices/shop-rules.ts'
import type { CommandContext } from '../command-context.ts'
import { latestOf } from '../terms.ts'

export const itemOrShopGone = 'Item or shop no longer exists.'
/** Whoever wanted the last one while somebody else took it can't do with fewer. */
export const soldOut = 'This is sold out.'
/** Nobody pays a price, or for an item, that the screen didn't show. */
export const priceChanged = 'The price changed. Review it again; nothing was charged.'

/**
 * The latest trade of a character that was just like this one: the DM may press for it in the same moment as the player.
 * Whoever pays from a fund means something for themselves.
 */
export function sameTrade(
  { ledger, purses }: CampaignTable,
  { commandId, purseId }: { commandId: string; purseId: string },
  isSame: (line: LedgerLine) => boolean,
): LedgerLine | undefined {
  if (findById(purses, purseId)?.kind !== 'character') return undefined
  return latestOf(ledger, (line) => line.id !== commandId && line.purseId === purseId && isSame(line))
}

/** The shop where a purse trades. A vendor whom the DM hides trades with nobody, and players aren't told there is one. */
export function shopInReach(
  context: CommandContext,
  shopId: string | undefined,
  purseId: string,
  what = 'This shop',
): Shop {
  const { before } = context
  const shop = shopId === undefined ? undefined : context.find('shops', shopId)
  assertInReach(context, purseId, what, (groups) => shop !== undefined && shopVisitable(shop, before, groups))
  must(shop, itemOrShopGone)
  must(!isVendorHidden(shop, before), 'This black-market vendor is hidden.')
  return shop
}

/**
 * Players trade where they are. What they can't see answers as what isn't there at all: whoever tries ids learns nothing
 * of what the DM hides.
 */
export function assertInReach(
  { actor, before }: CommandContext,
  purseId: string,
  label: string,
  isSeenBy: (groupIds: readonly string[]) => boolean,
): void {
  if (actor.role === 'dm') return
  must(isSeenBy(purseStandpoints(before, purseId, actor.purseIds)), reachRefusal(before, purseId, label))
}

/**
 * The merchant pays a seller out of its own purse. Where the seller may not know that the purse is short, the sale waits
 * for the end of the turn, which settles it.
 */
export function merchantPays({ actor, options }: CommandContext, shop: Shop, copper: number): void {
  const mayShow = showsMerchantPurse(shop, actor.role)
  const shortfall = mayShow ? undefined : merchantShortfall(shop, copper, false)
  if (shortfall && (options.staged || options.merchantShortfalls)) {
    if (!options.staged) options.merchantShortfalls?.push(shortfall)
    return
  }
  spendMerchantPurse(shop, copper, mayShow)
}

/**
 * Who negotiates for a purse. A player who may not read a companion's sheet trades without its Charisma: the player's
 * copy of the campaign shows prices without it, and others would tell of it.
 */
export function negotiatorOf({ actor, before }: CommandContext, purse: Purse): Negotiator | undefined {
  return canViewSheet(before, purse, actor) ? negotiatorFor(purse, before.sheets) : undefined
}

const unseenPrice =
  "This price has changed, and this older Coinreckoner app can't show the new one. Finish this on the updated website; nothing was charged or paid."
const unseenLimit =
  "This town's shops now pay less for this item, and this older Coinreckoner app can't show the new price. Finish this on the updated website; nothing was sold."

/** The price rules that the client which built the command can show; nothing when it can show all. */
function shownRules({ options, before }: CommandContext, shop: Shop): ShopRules | undefined {
  const { marketEventsUnsupported, factionsUnsupported } = options
  if (!marketEventsUnsupported && !factionsUnsupported) return undefined
  return {
    ...shopRules(before, shop),
    ...(marketEventsUnsupported && { eventsFor: () => [] }),
    ...(factionsUnsupported && { factions: [] }),
  }
}

/** Nobody buys for what an older client can't show. */
export function assertPriceShown(context: CommandContext, offer: PurchaseOffer, { total }: PriceBreakdown): void {
  const shown = shownRules(context, offer.shop)
  must(!shown || quotePurchase(context.before, offer, shown).total === total, unseenPrice)
}

/** Nobody sells for what an older client can't show. */
export function assertPayoutShown(context: CommandContext, sale: SaleToShop, { total }: PriceBreakdown): void {
  const { actor, options, before } = context
  const isPayout = (rules: ShopRules) => quoteSaleToShop(before, sale, rules).total === total
  if (options.settlementLimitsUnsupported && actor.role === 'player')
    must(isPayout({ ...shopRules(before, sale.shop), saleLimit: undefined }), unseenLimit)
  const shown = shownRules(context, sale.shop)
  must(!shown || isPayout(shown), unseenPrice)
}

/** The same for a sale that is shared at once, when it fetches something else than the client showed. */
export function assertProceedsShown({ actor, options, before }: CommandContext, shop: Shop, sold: readonly Holding[]) {
  const { eventsFor, factions, saleLimit } = shopRules(before, shop)
  const hasEvents = sold.some((holding) => eventsFor(tradeCategory(holding)).length > 0)
  must(!options.marketEventsUnsupported || !hasEvents, unseenPrice)
  must(!options.settlementLimitsUnsupported || actor.role === 'dm' || !saleLimit, unseenLimit)
  must(!options.factionsUnsupported || factions.length === 0, unseenPrice)
}
