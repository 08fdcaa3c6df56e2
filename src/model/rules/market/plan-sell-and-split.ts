/*
 * Plans the sale of several lots from one party fund to one shop, and the split of what they
 * bring. The request is checked first, then each lot is priced on its own, then the sum is held
 * against the merchant's purse and handed to the split. Nothing is written here; any failed check
 * refuses the whole sale.
 */
import { must, refuse } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { RemainderRule } from '../../records/journal/coin-split.ts'
import type { Shop } from '../../records/shops/shop.ts'
import { gatherLikeLots } from '../items/like-lots.ts'
import { toldHolding } from '../items/told-holding.ts'
import { partyFunds } from '../party/party-funds.ts'
import { shopTradeObstacle } from '../party/reach.ts'
import { planCoinSplit, type SplitOptions, type SplitPlan } from '../splits/plan-coin-split.ts'
import { merchantShortfall, showsMerchantPurse } from './merchant-purse.ts'
import { quoteSaleToShop, shopSaleRefusal } from './quote-sale.ts'

interface SellAndSplitRequest {
  fundId: string
  shopId: string
  /** Where somebody has seen them, by name. */
  lots: readonly { holdingId: string; quantity: number; name?: string }[]
  recipientIds: readonly string[]
  rule: RemainderRule
  purseId?: string
}

/**
 * These options also go on to the coin split, as they extend its own.
 */
interface SellAndSplitOptions extends SplitOptions {
  /** The caller charges the merchant itself. */
  skipPurse?: boolean
}

/** One lot of a sale, as its seller sees it. */
export interface SaleLot {
  holdingId: string
  name: string
  quantity: number
  /**
   * What the seller is told one unit is worth, which may differ from the shop's price; what the
   * shop pays is in `paid`.
   */
  unitCopper: number
  paid: number
  pooled: boolean
  warning?: string
}

export interface SellAndSplitPlan {
  fundId: string
  shopId: string
  shopName: string
  lots: SaleLot[]
  proceeds: number
  split: SplitPlan
}

/** Sells lots of a party fund to one shop and shares what they fetch. The form's preview and the command both go by it. */
export function planSellAndSplit(
  campaign: CampaignTable,
  request: SellAndSplitRequest,
  options: SellAndSplitOptions,
): SellAndSplitPlan {
  // Fund, shop and holdings are all looked up in the table this returns, not in the campaign, so
  // the lots must be found in the gathered state.
  const table = gatherLikeLots(campaign, request.lots)
  const fund = table.purses.find((purse) => purse.id === request.fundId) ?? refuse('Account no longer exists.')
  // A projected plan asks only for the kind of purse. Otherwise the fund must be among the party's
  // funds by identity, which works because both come from the same table.
  const isFund = options.projected ? fund.kind === 'party' : partyFunds(table).includes(fund)
  must(isFund, 'Sell and split works from a party fund.')
  const shop = table.shops.find(({ id }) => id === request.shopId) ?? refuse('Item or shop no longer exists.')
  const obstacle = shopTradeObstacle(shop, table)
  if (obstacle) refuse(obstacle)
  must(request.lots.length > 0, 'Choose at least one item to sell.')
  must(request.lots.length <= 50, 'Sell at most 50 items at once.')
  // Each lot is checked alone against what the holding has. Without this, a holding of 3 listed
  // twice with 2 each would pass and sell 4.
  must(
    new Set(request.lots.map((lot) => lot.holdingId)).size === request.lots.length,
    'Each item can be chosen once per sale.',
  )

  const lots = request.lots.map((lot) => planLot(table, fund, shop, lot, options.actor))
  const proceeds = lots.reduce((sum, lot) => sum + lot.paid, 0)
  must(Number.isSafeInteger(proceeds), 'The sale exceeds the supported coin balance.')
  // The purse is checked against the total, since lots that fit one by one may not fit together:
  // with 100 in the purse, two lots of 60 are refused. The amount it holds is named only to those
  // who may see it.
  const shortfall = options.skipPurse
    ? undefined
    : merchantShortfall(shop, proceeds, showsMerchantPurse(shop, options.actor))
  if (shortfall) refuse(shortfall)
  const { recipientIds, rule, purseId } = request
  const split = planCoinSplit(table, { sourceId: fund.id, copper: proceeds, recipientIds, rule, purseId }, options)
  return { fundId: fund.id, shopId: shop.id, shopName: shop.name, lots, proceeds, split }
}

function planLot(
  table: CampaignTable,
  fund: Purse,
  shop: Shop,
  { holdingId, quantity, name: seen = 'An item' }: SellAndSplitRequest['lots'][number],
  role: SplitOptions['actor'],
): SaleLot {
  // The holding must still lie in this very fund; one that was moved to another purse counts as
  // gone.
  const holding = table.holdings.find(({ id, purseId }) => id === holdingId && purseId === fund.id)
  if (!holding) refuse(`${seen} is no longer in ${fund.name}. Review the sale again.`)
  // Messages and the plan use the name as told, so that an unidentified item isn't given away.
  const { name, unitCopper } = toldHolding(holding)
  must(Number.isInteger(quantity) && quantity >= 1, 'Sell a whole number of each item.')
  must(
    quantity <= holding.quantity,
    `Only ${holding.quantity} × ${name} ${holding.quantity === 1 ? 'is' : 'are'} in ${fund.name}.`,
  )
  // Must come before the quote, because it turns down goods the shop won't take or pays less than
  // 1 copper for.
  const refusal = shopSaleRefusal(table, { holding, shop, role })
  if (refusal) refuse(`${name}: ${refusal}`)
  // No quantity is passed, so this prices one unit, and the lot is paid as that unit times its
  // quantity.
  const { unit, warning } = quoteSaleToShop(table, { holding, shop, role })
  // Only the DM gets this far with a pooled item; for a player the refusal above has already
  // stopped it.
  const pooled = holding.pool !== undefined
  return {
    holdingId,
    name,
    quantity,
    unitCopper,
    paid: unit * quantity,
    pooled,
    ...(warning && { warning }),
  }
}
