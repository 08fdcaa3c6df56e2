/*
 * Gathers the reasons why a location can't be treated as empty, from the market, the world, the
 * fleet and the table's own lists. It stops at the first reason found and doesn't say which it
 * was; namesAtLocation puts names to them.
 */
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import { isOpenVoyage } from '../../records/fleet/voyage.ts'
import { readWorld } from '../../records/world/world-state.ts'

/** Whether anybody or anything stands at a place, or is on the way to or from it. */
export function isLocationInUse(table: CampaignTable, locationId: string): boolean {
  const { locations, currentLocationId } = readMarket(table.journal.market)
  const { groups = [], groupRequests = [], npcs, maps, characterPositions } = readWorld(table.journal.world)
  const { facilities, voyages } = readFleet(table.journal.fleet)
  // A record without a location has null or undefined here, which never equals an id.
  const isHere = (record: { readonly locationId?: string | null }) => record.locationId === locationId
  return (
    currentLocationId === locationId ||
    locations.some(({ parentId }) => parentId === locationId) ||
    table.shops.some(isHere) ||
    table.listings.some(isHere) ||
    table.holdings.some(isHere) ||
    groups.some((group) => group.status === 'active' && isHere(group)) ||
    groupRequests.some((request) => request.status === 'pending' && isHere(request)) ||
    facilities.some(isHere) ||
    npcs.some(isHere) ||
    maps.some((map) => isHere(map) || map.anchors.some(isHere)) ||
    characterPositions.some((position) => isHere(position) || position.downtime?.returnLocationId === locationId) ||
    voyages.some(
      (voyage) => isOpenVoyage(voyage) && (voyage.originId === locationId || voyage.destinationId === locationId),
    )
  )
}
