import { Refusal } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { ImportedSheet } from '../../records/characters/imported-sheet.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { Holding } from '../../records/items/holding.ts'
import type { Journal } from '../../records/journal/journal.ts'
import type { Shop } from '../../records/shops/shop.ts'
import { assertItemMovable } from '../items/item-movable.ts'
import { dayPrices } from '../prices/day-prices.ts'
import { charismaScore } from '../prices/negotiator.ts'
import type { PriceBreakdown } from '../prices/price-breakdown.ts'
import { sellPayoutBreakdown } from '../prices/sell-payout-breakdown.ts'
import { assertMerchantBuys } from './merchant-buys.ts'
import { hasMerchantPurse } from './merchant-purse.ts'

/** Who sells, and what the campaign knows that moves the price. */
export interface SaleTerms {
  journal: Journal
  purses?: readonly Purse[]
  role?: 'dm' | 'player'
  sheets?: readonly ImportedSheet[]
}

export function saleTerms({ journal, purses, sheets }: CampaignTable, role: 'dm' | 'player'): SaleTerms {
  return { journal, purses, sheets, role }
}

/** What a shop pays for some of a holding. Screens show this very quote, and the command pays it. */
export function quoteSaleToShop(
  holding: Holding,
  shop: Shop,
  quantity: number,
  { journal, purses = [], role = 'player', sheets = [] }: SaleTerms,
): PriceBreakdown {
  return sellPayoutBreakdown(shop, holding.unitCopper, quantity, holding, {
    ...dayPrices(journal),
    settlementExempt: role === 'dm',
    seller: { cha: sellerCharisma(holding.purseId, purses, sheets) },
  })
}

/** A purse that isn't here may still have an imported sheet that tells its Charisma. */
export function sellerCharisma(
  purseId: string | undefined,
  purses: readonly Purse[],
  sheets: readonly ImportedSheet[],
): number | null {
  if (!purseId) return null
  const purse = purses.find((candidate) => candidate.id === purseId)
  return charismaScore(purse ?? { id: purseId, kind: 'character' }, sheets)
}

export function saleUnitPrice(holding: Holding, shop: Shop, terms: SaleTerms): number {
  return quoteSaleToShop(holding, shop, 1, terms).unit
}

/** Why a lot can't be sold to a shop, if so. */
export function shopSaleRefusal(holding: Holding, shop: Shop, terms: SaleTerms): string | undefined {
  if (holding.kind !== 'item' || holding.deed || holding.property)
    return 'Sell properties one at a time with Sell to shop.'
  if (holding.pool && terms.role !== 'dm')
    return 'This item is in the treasure pool. Only the DM can sell it before it is resolved.'
  try {
    assertItemMovable(holding, true)
    assertMerchantBuys(holding, shop)
    if (holding.equipped) return 'Unequip this item before selling it.'
    const quote = quoteSaleToShop(holding, shop, 1, terms)
    return quote.refused ?? (quote.unit < 1 ? `${shop.name} pays nothing for this item.` : undefined)
  } catch (error) {
    if (error instanceof Refusal) return error.message
    throw error
  }
}

/**
 * A shop as a player's copy shows it when the merchant's purse is the merchant's own affair: what it can pay for is told
 * item by item, and its money is gone from the copy.
 */
export function merchantAffordsView(shop: Shop, holdings: readonly Holding[], terms: SaleTerms): Shop {
  if (!hasMerchantPurse(shop) || shop.showPurse) return shop
  const { merchantPurse, merchantPurseRefill: _refill, ...shown } = shop
  const affords: NonNullable<Shop['merchantAffords']> = {}
  for (const holding of holdings) {
    const unit = holding.kind === 'item' ? playerQuote(holding, shop, terms) : 0
    if (unit < 1) continue
    affords[holding.id] = unit * holding.quantity <= merchantPurse ? 'all' : unit <= merchantPurse ? 'some' : 'none'
  }
  return { ...shown, purseLimited: true, merchantAffords: affords }
}

/** What a player would get for one unit; nothing where the shop doesn't buy. */
function playerQuote(holding: Holding, shop: Shop, terms: SaleTerms): number {
  try {
    assertMerchantBuys(holding, shop)
    const quote = quoteSaleToShop(holding, shop, 1, { ...terms, role: 'player' })
    return quote.refused ? 0 : quote.unit
  } catch (error) {
    if (error instanceof Refusal) return 0
    throw error
  }
}
