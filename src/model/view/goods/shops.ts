import { emptyCoins } from '../../base/money/coins.ts'
import { merchantAffordsView } from '../../rules/market/quote-sale.ts'
import { atGroupLocation, shopVisitable } from '../../rules/party/reach.ts'
import { ownGroups, setting } from '../setting.ts'
import { viewPart } from '../viewing.ts'
import { shownHoldings } from './holdings.ts'

export const visitableShops = viewPart(
  (viewing) => [viewing.table.shops, setting(viewing), ownGroups(viewing)],
  (shops, table, groupIds) => shops.filter((shop) => shopVisitable(shop, table, groupIds)),
)

export const shownShopIds = viewPart(
  (viewing) => [visitableShops(viewing)],
  (shops): ReadonlySet<string> => new Set(shops.map(({ id }) => id)),
)

/** What moves a price, without the coins that change with every purchase. */
const saleTerms = viewPart(
  ({ table }) => [table.purses, table.sheets, table.journal],
  (purses, sheets, journal) => {
    const { marketEvents, marketAdjustments, factions, factionAdjustments, settlements } = journal
    const rules = { marketEvents, marketAdjustments, factions, factionAdjustments, settlements }
    return {
      purses: purses.map((purse) => ({ ...purse, coins: emptyCoins() })),
      sheets,
      journal: { sessions: [], requests: [], events: [], ...rules },
    }
  },
)

/** The shops within reach; what a merchant can pay is told item by item where the purse is the merchant's own affair. */
export const shownShops = viewPart(
  (viewing) => [visitableShops(viewing), shownHoldings(viewing), saleTerms(viewing)],
  (shops, holdings, terms) => shops.map((shop) => merchantAffordsView(shop, holdings, terms)),
)

export const shownListings = viewPart(
  (viewing) => [viewing.table.listings, setting(viewing), ownGroups(viewing)],
  (listings, table, groupIds) =>
    listings.filter(
      (listing) =>
        listing.quantity !== 0 && listing.status !== 'withdrawn' && atGroupLocation(listing, table, groupIds),
    ),
)
