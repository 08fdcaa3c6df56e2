/*
 * Lists in words what ties a location to the rest of the campaign. Records with a name of their
 * own are gathered first and give that name; the party, requests, voyages and journeys have none
 * to give and appear as one fixed phrase each, however many there are. The result is a flat list
 * without repeats, in a fixed order that begins with the party.
 */
import { findById } from '../../base/index-of-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import { isOpenVoyage } from '../../records/fleet/voyage.ts'
import { openJourneyStatuses } from '../../records/party/journey.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { readTradeEconomy } from '../../records/trade/trade-economy.ts'
import { readWorld } from '../../records/world/world-state.ts'

/** Who and what stands at a place, or is on the way to or from it, as the DM calls them. */
export function namesAtLocation(table: CampaignTable, locationId: string): string[] {
  const { purses, holdings, shops, listings, journal } = table
  const { locations, currentLocationId } = readMarket(journal.market)
  const { groups = [], groupRequests = [], journeys = [], npcs, maps, characterPositions } = readWorld(journal.world)
  const { facilities, voyages } = readFleet(journal.fleet)
  const isHere = (record: { readonly locationId?: string | null }) => record.locationId === locationId
  // A character position has no name itself, so its purse lends one; the empty array drops a
  // position whose purse isn't found. A position also counts when its downtime will lead back
  // here.
  const named = [
    ...locations.filter(({ parentId }) => parentId === locationId),
    ...groups.filter((group) => group.status === 'active' && isHere(group)),
    ...[shops, npcs, listings, holdings, facilities, readTradeEconomy(journal.tradeEconomy).exchanges].flatMap((list) =>
      list.filter(isHere),
    ),
    ...characterPositions
      .filter((position) => isHere(position) || position.downtime?.returnLocationId === locationId)
      .flatMap(({ purseId }) => findById(purses, purseId) ?? []),
    ...maps.filter((map) => isHere(map) || map.anchors.some(isHere)),
  ]
  // A condition that fails leaves false in the list, which the last line filters out.
  const names = [
    currentLocationId === locationId && 'the party',
    ...named.map(({ name }) => name),
    groupRequests.some((request) => request.status === 'pending' && isHere(request)) && 'a wish to travel there',
    voyages.some((voyage) => isOpenVoyage(voyage) && [voyage.originId, voyage.destinationId].includes(locationId)) &&
      'a voyage',
    journeys.some(
      ({ status, destinationLocationId }) =>
        openJourneyStatuses.includes(status) && destinationLocationId === locationId,
    ) && 'a journey there',
  ]
  // Two guards of the same name give one entry, so the length is no count of records.
  return [...new Set(names.filter((name) => name !== false))]
}
