import type { Holding } from '../../records/items/holding.ts'
import type { Shop } from '../../records/shops/shop.ts'
import { hasMerchantPurse, showsMerchantPurse } from './merchant-purse.ts'

/**
 * A shop as a player's copy shows it when the merchant's purse is the merchant's own affair: what it can pay for is told
 * item by item, and its money is gone from the copy. As long as neither purse nor goods change, the answer stays.
 */
export function merchantAffordsView(
  payoutOf: (holding: Holding) => number,
): (shop: Shop, holdings: readonly Holding[]) => Shop {
  let last: { purse: number; holdings: readonly Holding[]; affords: Shop['merchantAffords'] } | undefined

  return (shop, holdings) => {
    if (!hasMerchantPurse(shop) || showsMerchantPurse(shop, 'player')) return shop
    const { merchantPurse: purse, merchantPurseRefill: _refill, ...shown } = shop
    if (last?.purse !== purse || last.holdings !== holdings)
      last = { purse, holdings, affords: Object.freeze(affordsOf(purse, holdings, payoutOf)) }
    return { ...shown, purseLimited: true, merchantAffords: last.affords }
  }
}

function affordsOf(purse: number, holdings: readonly Holding[], payoutOf: (holding: Holding) => number) {
  const affords: NonNullable<Shop['merchantAffords']> = {}
  for (const holding of holdings) {
    const unit = payoutOf(holding)
    if (unit < 1) continue
    affords[holding.id] = unit * holding.quantity <= purse ? 'all' : unit <= purse ? 'some' : 'none'
  }
  return affords
}
