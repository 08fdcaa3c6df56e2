/*
 * Fills the places that the market's page leaves open: two further lists with their counts,
 * registers and records. The counting functions are imported directly, so a count needs no list to
 * be loaded; the lists themselves load lazily.
 */
import { PriceChangeHistory } from '#encounters/records/price-change-history.tsx'
import type { MarketSlots } from '#market/market-screen.tsx'
import { countGoodsInView } from '#trade/exchanges/exchanges-in-view.ts'
import { visibleListings } from '#trade/listings/visible-listings.ts'
import { lazyPart } from '#ui/lazy-part.tsx'

/** What the application puts on the market's page. */
export const marketSlots: MarketSlots = {
  lists: {
    exchanges: {
      count: countGoodsInView,
      Content: lazyPart(
        async () => (await import('#trade/exchanges/global-market-closed-card.tsx')).GlobalMarketClosedCard,
      ),
    },
    listings: {
      // Counts what this seat may see, so the number can differ between seats at the same table.
      count: (table, seat) => visibleListings(table, seat).length,
      Content: lazyPart(async () => (await import('#trade/listings/market-listing-list.tsx')).MarketListingList),
    },
  },
  registers: [lazyPart(async () => (await import('#world/services/commission-registers.tsx')).CommissionRegisters)],
  records: [PriceChangeHistory],
}
