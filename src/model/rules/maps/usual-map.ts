/*
 * Picks the one map to show when none was asked for, from the most specific hint to the least.
 * Each step is tried only if those before it found no map, so an id that no longer matches falls
 * through. The result is undefined only when there are no maps.
 */
import { findById } from '../../base/index-of-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { locationChain } from '../../records/places/location-chain.ts'
import { readMarket } from '../../records/places/market-state.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { readWorld } from '../../records/world/world-state.ts'

/** The map that opens by itself: the table's scene, or the one for where the party is. */
export function usualMap({ journal }: CampaignTable, maps: readonly MapRecord[]): MapRecord | undefined {
  const { tabletop, partyPosition } = readWorld(journal.world)
  const market = readMarket(journal.market)
  // After the reversal the first location in this list that has a map wins.
  const around = locationChain(market, market.currentLocationId).toReversed()
  return (
    findById(maps, tabletop?.activeMapId ?? '') ??
    findById(maps, partyPosition?.mapId ?? '') ??
    around.map(({ id }) => maps.find((map) => map.locationId === id)).find((map) => map !== undefined) ??
    maps.find((map) => map.locationId === null) ??
    maps[0]
  )
}
