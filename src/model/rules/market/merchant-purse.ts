import { maxCopper } from '../../base/money/coins.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import { must, refuse } from '../../base/refusal.ts'
import type { Holding } from '../../records/items/holding.ts'
import type { Shop } from '../../records/shops/shop.ts'

export const merchantWealthPresets = [
  { wealth: 'poor', label: 'Poor (25 gp)', copper: 2500 },
  { wealth: 'modest', label: 'Modest (100 gp)', copper: 10_000 },
  { wealth: 'rich', label: 'Wealthy (1,000 gp)', copper: 100_000 },
  { wealth: 'princely', label: 'Princely (10,000 gp)', copper: 1_000_000 },
] as const

export function hasMerchantPurse<S extends Pick<Shop, 'merchantPurse'>>(
  shop: S,
): shop is S & { merchantPurse: number } {
  return typeof shop.merchantPurse === 'number'
}

/** Who speaks for the shop. */
export function shopKeeperName(shop: Pick<Shop, 'keeper' | 'name'>): string {
  return shop.keeper.trim() || shop.name
}

export function showsMerchantPurse(shop: Pick<Shop, 'showPurse'>, role: 'dm' | 'player'): boolean {
  return role === 'dm' || shop.showPurse === true
}

/** Why a merchant can't pay an amount, if so; what its purse holds is told only to those who may know. */
export function merchantShortfall(shop: Shop, copper: number, mayShowPurse: boolean): string | undefined {
  if (!hasMerchantPurse(shop) || copper <= shop.merchantPurse) return undefined
  const keeper = shopKeeperName(shop)
  return mayShowPurse
    ? `${keeper} has only ${formatCopper(shop.merchantPurse)} to spend.`
    : `${keeper} can't afford that.`
}

export function spendMerchantPurse(shop: Shop, copper: number, mayShowPurse: boolean): void {
  const shortfall = merchantShortfall(shop, copper, mayShowPurse)
  if (shortfall) refuse(shortfall)
  if (hasMerchantPurse(shop)) shop.merchantPurse -= copper
}

export function creditMerchantPurse(shop: Shop, copper: number): void {
  if (!hasMerchantPurse(shop)) return
  const purse = shop.merchantPurse + copper
  must(Number.isSafeInteger(purse) && purse <= maxCopper, "The merchant's purse cannot hold that much.")
  shop.merchantPurse = purse
}

/** What a restock makes of the purse, if anything: it tops it up and never takes money away. */
export function merchantRefillStep(shop: Shop): { before: number; after: number } | undefined {
  if (!hasMerchantPurse(shop) || shop.merchantPurseRefill === undefined) return undefined
  const after = Math.max(shop.merchantPurse, shop.merchantPurseRefill)
  return after === shop.merchantPurse ? undefined : { before: shop.merchantPurse, after }
}

/** What a seller should know before offering: from the purse itself, or from the hint that a player's copy carries. */
export function merchantAffordNotice(
  shop: Shop,
  holding: Pick<Holding, 'id' | 'quantity'>,
  copper: number,
  quantity: number,
  role: 'dm' | 'player',
): string | undefined {
  if (hasMerchantPurse(shop)) return merchantShortfall(shop, copper, showsMerchantPurse(shop, role))
  const affords = shop.merchantAffords?.[holding.id]
  const keeper = shopKeeperName(shop)
  if (affords === 'none') return `${keeper} can't afford this item.`
  if (affords !== 'some' || quantity <= 1) return undefined
  return `${keeper} may not afford ${quantity === holding.quantity ? 'all of them' : 'that many'}. If not, nothing is sold.`
}
