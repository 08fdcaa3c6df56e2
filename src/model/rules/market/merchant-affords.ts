import { listChange } from '../../base/list-change.ts'
import type { Holding } from '../../records/items/holding.ts'
import type { Shop } from '../../records/shops/shop.ts'
import { hasMerchantPurse, showsMerchantPurse } from './merchant-purse.ts'

/** What was told last, and out of what. */
interface Told {
  purse: number
  holdings: readonly Holding[]
  /** For one unit of each of the holdings. */
  payouts: readonly number[]
  affords: Shop['merchantAffords']
}

/**
 * A shop as a player's copy shows it when the merchant's purse is the merchant's own affair: what it can pay for is told
 * item by item, and its money is gone from the copy. As long as neither purse nor goods change, the answer stays.
 */
export function merchantAffordsView(
  payoutOf: (holding: Holding) => number,
): (shop: Shop, holdings: readonly Holding[]) => Shop {
  let last: Told | undefined

  return (shop, holdings) => {
    if (!hasMerchantPurse(shop) || showsMerchantPurse(shop, 'player')) return shop
    const { merchantPurse: purse, merchantPurseRefill: _refill, ...shown } = shop
    if (last?.purse !== purse || last.holdings !== holdings) {
      const payouts = payoutsFor(holdings, payoutOf, last)
      last = { purse, holdings, payouts, affords: Object.freeze(affordsOf(purse, holdings, payouts)) }
    }
    return { ...shown, purseLimited: true, merchantAffords: last.affords }
  }
}

/** Asks only about what is new: a purchase changes one of hundreds of holdings, and each shop in reach has its prices. */
function payoutsFor(holdings: readonly Holding[], payoutOf: (holding: Holding) => number, last?: Told) {
  if (!last) return holdings.map(payoutOf)
  const { start, endAfter } = listChange(last.holdings, holdings)
  const known = last.payouts
  const tail = known.slice(known.length - (holdings.length - endAfter))
  return known.slice(0, start).concat(holdings.slice(start, endAfter).map(payoutOf), tail)
}

function affordsOf(purse: number, holdings: readonly Holding[], payouts: readonly number[]) {
  const affords: NonNullable<Shop['merchantAffords']> = {}
  for (const [index, { id, quantity }] of holdings.entries()) {
    const unit = payouts[index] ?? 0
    if (unit < 1) continue
    affords[id] = unit * quantity <= purse ? 'all' : unit <= purse ? 'some' : 'none'
  }
  return affords
}
