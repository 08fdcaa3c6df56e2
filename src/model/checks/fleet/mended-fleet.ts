import { createDraft, finishDraft } from '../../base/draft.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import type { FleetState } from '../../records/fleet/fleet-state.ts'
import { isOpenVoyage } from '../../records/fleet/voyage.ts'
import { storageLoad } from '../../rules/estates/property-storage.ts'
import { isSingleProperty } from '../../rules/fleet/ship-records.ts'
import { storedPlacement } from '../../rules/party/character-placement.ts'
import { groupToReturnTo } from '../../rules/party/group-members.ts'
import { storePlacement } from '../../rules/party/store-placement.ts'
import { type FleetIndex, indexFleet } from './fleet-index.ts'
import { fleetFaults } from './validate-fleet.ts'

/**
 * The campaign with ships that lie where they are, hold what they carry and have aboard who is there: nothing looked
 * after any of it at first.
 */
export function withSoundFleet(table: CampaignTable): CampaignTable {
  // A player's copy lacks records that there are.
  if (table.journal.world?.partyCharacters || fleetFaults(table).length === 0) return table
  return [mendDocks, mendShips, mendWays, endLostTraffic].reduce((sound, mend) => {
    const draft = createDraft(sound) as TableDraft
    if (draft.journal.fleet) mend(draft, draft.journal.fleet, indexFleet(sound))
    return finishDraft(draft) as CampaignTable
  }, table)
}

/** A dock stands where its property does; without either, there is none. */
function mendDocks(_: TableDraft, fleet: FleetState, { properties, ships, locations }: FleetIndex): void {
  const placeOf = ({ propertyId, locationId }: FleetState['facilities'][number]) =>
    propertyId === null ? locationId : properties.get(propertyId)?.locationId
  fleet.facilities = fleet.facilities.flatMap((dock) => {
    const locationId = placeOf(dock)
    const stands = locationId !== undefined && locations.has(locationId) && !ships.has(dock.propertyId ?? '')
    return stands ? { ...dock, locationId } : []
  })
}

/** A ship has a berth that fits, or none, and room for whatever and whoever is aboard. */
function mendShips({ holdings, journal }: TableDraft, fleet: FleetState, index: FleetIndex): void {
  const { properties, sites, facilities, cargo, crews } = index
  // What nothing runs is an ordinary property again.
  fleet.vessels = fleet.vessels.filter(({ propertyId }) => {
    const ship = properties.get(propertyId)
    return ship && isSingleProperty(ship) && sites.has(propertyId)
  })
  const taken = new Map<string, number>()
  for (const vessel of fleet.vessels) {
    const { propertyId, facilityId, stats, upgrades, installed } = vessel
    const hold = { holdings: cargo.get(propertyId) ?? [] }
    const locationId = properties.get(propertyId)?.locationId
    const dock = facilities.get(facilityId ?? '')
    const place = (taken.get(facilityId ?? '') ?? 0) + 1
    if (dock && dock.locationId === locationId && place <= dock.slots && stats.lengthFeet <= dock.maxLengthFeet)
      taken.set(dock.id, place)
    else Object.assign(vessel, { facilityId: null, mode: vessel.mode === 'sailing' ? 'sailing' : 'docked' })
    if (locationId !== undefined && vessel.mode === 'sailing') vessel.mode = 'docked'
    stats.cargoWeight = Math.max(stats.cargoWeight, storageLoad(hold, propertyId).weight)
    stats.passengers = Math.max(stats.passengers, crews.get(propertyId)?.length ?? 0)
    vessel.upgrades = [...new Map(upgrades.map((upgrade) => [upgrade.key, upgrade])).values()]
    vessel.installed = [...new Set(installed)]
    for (const site of journal.propertyOperations?.sites.filter((one) => one.propertyId === propertyId) ?? [])
      site.capacityWeight = stats.cargoWeight
    const weightless = new Set(
      hold.holdings.flatMap((lot) => (storageLoad({ holdings: [lot] }, propertyId).unknown ? lot.id : [])),
    )
    for (const lot of holdings.filter(({ id }) => weightless.has(id))) lot.weight = 0
  }
}

/** Whoever is aboard is where the ship is, and no route leads over a map that is gone. */
function mendWays(draft: TableDraft, { aboard, voyages }: FleetState, index: FleetIndex): void {
  const { table, ships, properties, maps } = index
  for (const voyage of voyages) if (voyage.mapRoute && !maps.has(voyage.mapRoute.mapId)) delete voyage.mapRoute
  for (const { purseId, propertyId } of aboard) {
    const position = storedPlacement(table, purseId)
    if (position && ships.has(propertyId))
      storePlacement({ draft }, { ...position, locationId: properties.get(propertyId)?.locationId ?? null })
  }
}

/** Whoever can't be aboard is back with the party that they came from; what can't go on has ended. */
function endLostTraffic(draft: TableDraft, fleet: FleetState, { table }: FleetIndex): void {
  const lost = new Set(fleetFaults(table).map(([record]) => record))
  for (const entry of fleet.aboard.filter(({ purseId }) => lost.has(`passenger ${purseId}`))) {
    const position = storedPlacement(table, entry.purseId)
    if (!position || position.downtime || position.inParty || !entry.returnInParty) continue
    storePlacement({ draft }, { ...position, inParty: true, groupId: groupToReturnTo(table, entry.returnGroupId) })
  }
  fleet.aboard = fleet.aboard.filter(({ purseId }) => !lost.has(`passenger ${purseId}`))
  for (const request of fleet.boarding.filter(({ id }) => lost.has(`request ${id}`))) request.status = 'denied'
  const gone = 'Its ship, its ports or its payer are gone.'
  for (const voyage of fleet.voyages.filter((one) => isOpenVoyage(one) && lost.has(`voyage ${one.id}`)))
    Object.assign(voyage, { status: 'cancelled', message: gone })
  for (const job of draft.journal.propertyOperations?.jobs.filter(({ id }) => lost.has(`work ${id}`)) ?? [])
    Object.assign(job, { status: 'cancelled', message: gone })
}
