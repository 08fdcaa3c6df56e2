/*
 * Checks a campaign's ships, docks, passengers, voyages, work and boarding requests against the
 * records they refer to. `validateFleet` skips changes that can't matter and hands `fleetFaults`
 * to `refuseNewFaults` with the tables from before and after. `fleetFaults` builds one index, runs
 * the rules over it and returns pairs of a record's name and a message. Mending looks faults up by
 * those names, such as `voyage` and an id, so a name changed here must change there too.
 */
import { goneFrom } from '../../base/gone-from.ts'
import { listChange } from '../../base/list-change.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { allDistinct } from '../../records/fields.ts'
import { isOpenVoyage } from '../../records/fleet/voyage.ts'
import { storageLoad } from '../../rules/estates/property-storage.ts'
import { isSingleProperty, notOneProperty } from '../../rules/fleet/ship-records.ts'
import { storedPlacement } from '../../rules/party/character-placement.ts'
import { groupShipId } from '../../rules/party/group-members.ts'
import type { CampaignCheck } from '../assert-campaign.ts'
import { type Fault, refuseNewFaults } from '../new-faults.ts'
import { type FleetIndex, indexFleet } from './fleet-index.ts'

/** Ships have a place and room for what they carry, and whoever is aboard is where the ship is. */
export const validateFleet: CampaignCheck = (table, { relaxed = false, before }) => {
  // Without `before` there is no change to judge by, so a table that has a fleet is checked in
  // full.
  if (!table.journal.fleet || (before && !concernsShips(before, table))) return
  refuseNewFaults((campaign) => fleetFaults(campaign, relaxed), table, before)
}

/** Whether a change touched anything that these rules read. */
function concernsShips(before: CampaignTable, { holdings, purses, journal }: CampaignTable): boolean {
  const { fleet, market, propertyOperations, world } = before.journal
  const goods = listChange(before.holdings, holdings)
  // Parts of the journal are compared by identity, so an equal copy merely costs a needless check.
  // Maps and purses count just when one is gone, because a new one can't break a reference. A rule
  // that starts to read other records needs its own line here, or changes to them would pass
  // unchecked.
  return (
    journal.fleet !== fleet ||
    journal.market?.locations !== market?.locations ||
    journal.propertyOperations !== propertyOperations ||
    journal.world?.characterPositions !== world?.characterPositions ||
    journal.world?.groups !== world?.groups ||
    [...goods.added, ...goods.removed].some(({ kind, custody }) => kind === 'property' || custody !== undefined) ||
    goneFrom(world?.maps, journal.world?.maps).size > 0 ||
    goneFrom(before.purses, purses).size > 0
  )
}

export function fleetFaults(table: CampaignTable, relaxed = false): Fault[] {
  if (!table.journal.fleet) return []
  const campaign = { ...indexFleet(table), relaxed }
  return rules.flatMap((rule) => [...rule(campaign)])
}

/** `relaxed`: a copy for players lacks records, and what is missing there may well exist. */
type Campaign = FleetIndex & { relaxed: boolean }

const rules: readonly ((campaign: Campaign) => Iterable<Fault>)[] = [
  shipFaults,
  facilityFaults,
  passengerFaults,
  voyageFaults,
  workFaults,
  requestFaults,
]

function* shipFaults({ fleet, properties, sites, facilities, cargo, crews, relaxed }: Campaign): Generator<Fault> {
  for (const { propertyId, stats, mode, facilityId, upgrades, installed } of fleet.vessels) {
    const record = `ship ${propertyId}`
    const ship = properties.get(propertyId)
    // A missing property is a fault unless the check is relaxed, while one that is there has to be
    // a single property either way. Site and berth below follow the same pattern.
    if (ship ? !isSingleProperty(ship) : !relaxed) yield [record, notOneProperty]
    const site = sites.get(propertyId)
    if (site ? site.capacityWeight !== stats.cargoWeight : !relaxed)
      yield [record, 'Ship cargo capacity must match its property storage.']
    const berth = facilities.get(facilityId ?? '')
    if (facilityId !== null && (berth ? ship && berth.locationId !== ship.locationId : !relaxed))
      yield [record, "A ship's berth must match its location."]
    // At sea a ship's property has no location. A property that is missing counts as having none.
    if (mode === 'sailing' && (ship?.locationId !== undefined || facilityId !== null))
      yield [record, 'An underway ship cannot also occupy a berth.']
    const { weight, unknown } = storageLoad({ holdings: cargo.get(propertyId) ?? [] }, propertyId)
    // A hold may be full to the brim: 500 of 500 passes, 501 doesn't. Unknown weight fails
    // whatever the sum is.
    if (unknown || weight > stats.cargoWeight) yield [record, 'Ship cargo needs known weights within capacity.']
    if ((crews.get(propertyId)?.length ?? 0) > stats.passengers) yield [record, 'Ship passenger capacity is exceeded.']
    if (!allDistinct(upgrades.map(({ key }) => key)) || !allDistinct(installed))
      yield [record, 'Ship upgrade identities must be unique.']
  }
}

function* facilityFaults({ fleet, locations, properties, ships, berthed, relaxed }: Campaign): Generator<Fault> {
  for (const { id, propertyId, locationId, slots, maxLengthFeet } of fleet.facilities) {
    const record = `facility ${id}`
    const owned = properties.get(propertyId ?? '')
    if (propertyId !== null && (owned ? !isSingleProperty(owned) : !relaxed)) yield [record, notOneProperty]
    // A dock without a property just needs a location that exists. One with a property must share
    // its location, even in a relaxed check.
    if ((!locations.has(locationId) && !relaxed) || (owned && owned.locationId !== locationId))
      yield [record, "A dock or shipyard needs its property's current location."]
    if (ships.has(propertyId ?? '')) yield [record, 'A ship cannot be its own shipyard.']
    // With 2 slots and a limit of 80 feet, ships of 60 and 90 feet break the length rule but not
    // the count; a third ship would break both.
    const stored = berthed.get(id) ?? []
    if (stored.some(({ stats }) => stats.lengthFeet > maxLengthFeet))
      yield [record, 'A stored ship exceeds the facility length limit.']
    if (stored.length > slots) yield [record, 'Shipyard capacity is exceeded.']
  }
}

function* passengerFaults({ table, fleet, ships, properties, relaxed }: Campaign): Generator<Fault> {
  for (const { purseId, propertyId } of fleet.aboard) {
    const position = storedPlacement(table, purseId)
    const ship = ships.has(propertyId) ? properties.get(propertyId) : undefined
    // Players don't know which group somebody hidden travels with, nor where a hidden group's people are.
    if (relaxed && (!position || !ship || !position.visible || position.locationId === null)) continue
    // Without a placement all four are undefined and `isAboard` is falsy, so a full check still
    // reports the passenger.
    const { inParty, groupId, downtime, locationId } = position ?? {}
    // A ship at sea has an undefined location where its passengers' placement has null. Without
    // `?? null` the two would never match.
    const isAboard = position && ship && !downtime && locationId === (ship.locationId ?? null)
    // Whoever travels in the party also needs a group whose ship is this one; anybody else just
    // has to be where the ship is.
    if (!isAboard || (inParty && (groupId === undefined || groupShipId(table, groupId) !== propertyId)))
      yield [`passenger ${purseId}`, 'Aboard character placement must follow its ship.']
  }
}

function* voyageFaults({ fleet, ships, locations, maps, purses, relaxed }: Campaign): Generator<Fault> {
  const sailing = new Set<string>()
  for (const voyage of fleet.voyages.filter(isOpenVoyage)) {
    const { id, propertyId, originId, destinationId, payerId, elapsedMinutes, durationMinutes, mapRoute } = voyage
    const record = `voyage ${id}`
    if (mapRoute && !relaxed && !maps.has(mapRoute.mapId)) yield [record, "An ongoing voyage's map is missing."]
    const isWhole =
      relaxed ||
      (ships.has(propertyId) && locations.has(originId) && locations.has(destinationId) && purses.has(payerId))
    // Elapsed time may equal the duration: 240 of 240 minutes is still valid.
    if (!isWhole || elapsedMinutes > durationMinutes)
      yield [record, 'An ongoing voyage has missing or invalid references.']
    // Of two open voyages of one ship, the later in the list gets the fault. Mending therefore
    // cancels that one and not the first.
    if (sailing.has(propertyId)) yield [record, 'A ship can have only one ongoing voyage.']
    sailing.add(propertyId)
  }
}

function* workFaults({ fleet, jobs, ships, facilities, relaxed }: Campaign): Generator<Fault> {
  for (const { jobId, propertyId, facilityId, applied } of relaxed ? [] : fleet.work) {
    const status = applied ? undefined : jobs.get(jobId)?.status
    // Work that was applied, or whose job can't be found, has no status here and is skipped like
    // cancelled and denied work. Mending relies on this: cancelling the job clears the fault.
    if (status === undefined || status === 'cancelled' || status === 'denied') continue
    if (!ships.has(propertyId) || !facilities.has(facilityId))
      yield [`work ${jobId}`, 'Ship work needs its ship and facility.']
  }
}

/** Nobody could answer whoever wants to board a ship that is gone. */
function* requestFaults({ fleet, ships, relaxed }: Campaign): Generator<Fault> {
  // Just pending requests count, so denying one is enough to settle it.
  for (const { id, propertyId, status } of relaxed ? [] : fleet.boarding)
    if (status === 'pending' && !ships.has(propertyId)) yield [`request ${id}`, 'This ship is missing.']
}
