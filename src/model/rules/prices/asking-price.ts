/*
 * Multiplies a list price by the event, faction, shop and black-market rates and rounds the
 * product once. A list price of 100 cp at a sell rate of 1.2 and a premium of 1.5 asks 180 cp.
 */
import { maxCopper } from '../../base/money/coins.ts'
import { must } from '../../base/refusal.ts'
import type { Shop } from '../../records/shops/shop.ts'
import { shopBlackMarketPremium } from './black-market.ts'

export type PricedShop = Pick<Shop, 'sellRate' | 'blackMarket' | 'blackMarketPremium'>

/** What a shop asks for an item on its list, before the buyer negotiates. */
export function shopAskingPrice(shop: PricedShop, listCopper: number, eventRate = 1, factionRate = 1): number {
  // A premium stored on a shop whose `blackMarket` is off has no effect.
  const premium = shop.blackMarket ? shopBlackMarketPremium(shop) : 1
  const asking = Math.round(listCopper * eventRate * factionRate * shop.sellRate * premium)
  // A NaN or infinite product fails the integer test too.
  must(
    Number.isSafeInteger(asking) && asking >= 0 && asking <= maxCopper,
    'The asking price exceeds the supported coin limit.',
  )
  return asking
}
