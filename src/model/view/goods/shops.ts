import { remembered } from '../../base/remembered.ts'
import type { Shop } from '../../records/shops/shop.ts'
import { merchantAffordsView } from '../../rules/market/merchant-affords.ts'
import { playerPayouts } from '../../rules/market/quote-sale.ts'
import { atGroupLocation, shopVisitable } from '../../rules/party/reach.ts'
import { rulesAtRates, type ShopRates, shopRates, shopRules } from '../../rules/prices/shop-rules.ts'
import { ownStandpoints, seat, setting } from '../setting.ts'
import { viewPart } from '../viewing.ts'
import { shownHoldings } from './holdings.ts'
import { pricing } from './prices.ts'
import { unfinishedShopIds } from './workplaces.ts'

export const visitableShops = viewPart(
  (viewing) => [viewing.table.shops, setting(viewing), ownStandpoints(viewing), unfinishedShopIds(viewing)],
  (shops, table, groupIds, unfinished) =>
    shops.filter((shop) => !unfinished.has(shop.id) && shopVisitable(shop, table, groupIds)),
)

export const shownShopIds = viewPart(
  (viewing) => [visitableShops(viewing)],
  (shops): ReadonlySet<string> => new Set(shops.map(({ id }) => id)),
)

/** A shop without its money, and what moves its prices today. */
interface TradeTerms {
  shop: Shop
  rates: ShopRates
}

/** The terms of each shop within reach. They stay the same objects while their merchants earn and pay. */
export const tradeTerms = viewPart(
  (viewing) => [visitableShops(viewing), pricing(viewing)],
  (shops, table) =>
    shops.map((shop): TradeTerms => {
      const { merchantPurse: _purse, merchantPurseRefill: _refill, ...terms } = shop
      return { shop: terms, rates: shopRates(shopRules(table, shop)) }
    }),
)

/** How a shop is shown at its present terms. */
const shownShop = viewPart(
  (viewing) => [seat(viewing)],
  (_seat) => remembered(({ shop, rates }: TradeTerms) => merchantAffordsView(playerPayouts(shop, rulesAtRates(rates)))),
)

/** The shops within reach; what a merchant can pay is told item by item where the purse is the merchant's own affair. */
export const shownShops = viewPart(
  (viewing) => [visitableShops(viewing), tradeTerms(viewing), shownHoldings(viewing), shownShop(viewing)],
  (shops, terms, holdings, shownAt) =>
    shops.flatMap((shop, place) => {
      const own = terms[place]
      return own ? shownAt(own)(shop, holdings) : []
    }),
)

export const shownListings = viewPart(
  (viewing) => [viewing.table.listings, setting(viewing), ownStandpoints(viewing)],
  (listings, table, groupIds) =>
    listings.filter(
      (listing) =>
        listing.quantity !== 0 && listing.status !== 'withdrawn' && atGroupLocation(listing, table, groupIds),
    ),
)
