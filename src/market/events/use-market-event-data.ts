/*
 * Gathers the market events, the campaign day and the lookups that put names to ids. The result
 * stays the same object until the journal or the shops change.
 */
import { useMemo } from 'react'
import { useLedger } from '#ledger/whole-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { locationLabel } from '#model/records/places/location-chain.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import type { ScopeNames } from '#model/rules/prices/market-event-text.ts'
import { campaignDay } from '#model/rules/prices/market-events.ts'

/** The market events, with what it takes to tell of them. */
export function useMarketEventData() {
  const { journal, shops } = useLedger()
  return useMemo(() => {
    const market = readMarket(journal.market)
    // Both lookups answer undefined for an id that isn't found, so callers have to allow for that.
    const names: ScopeNames = {
      location: (id) => (findById(market.locations, id) ? locationLabel(market, id) : undefined),
      shop: (id) => findById(shops, id)?.name,
    }
    return { events: journal.marketEvents ?? [], today: campaignDay(journal), names, market, shops }
  }, [journal, shops])
}
