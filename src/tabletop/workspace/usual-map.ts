import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { locationChain } from '#model/records/places/location-chain.ts'
import { type MarketState, readMarket } from '#model/records/places/market-state.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { readWorld } from '#model/records/world/world-state.ts'

/** The map that opens by itself: the table's scene, or the one for where the party is. */
export function usualMap({ journal }: CampaignTable, maps: readonly MapRecord[]): MapRecord | undefined {
  const { tabletop, partyPosition } = readWorld(journal.world)
  const market = readMarket(journal.market)
  return (
    findById(maps, tabletop?.activeMapId ?? '') ??
    findById(maps, partyPosition?.mapId ?? '') ??
    nearestMap(market, maps, market.currentLocationId) ??
    maps.find((map) => map.locationId === null) ??
    maps[0]
  )
}

/** The map of a place, or else of what is around it. */
export function nearestMap(
  market: MarketState,
  maps: readonly MapRecord[],
  locationId: string | null,
): MapRecord | undefined {
  const around = locationChain(market, locationId).toReversed()
  return around.map(({ id }) => maps.find((map) => map.locationId === id)).find((map) => map !== undefined)
}
