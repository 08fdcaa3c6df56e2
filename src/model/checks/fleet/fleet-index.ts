/*
 * Reads the fleet and property-operation records of a campaign and builds lookup maps over them,
 * added to the general campaign index. One pass over the holdings collects properties by id and
 * the goods stored in each vessel. The fleet rules and the fleet mending both look records up here
 * instead of searching lists.
 */
import { groupBy } from '../../base/group-by.ts'
import { recordsById } from '../../base/index-of-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import type { Holding } from '../../records/items/holding.ts'
import { isStoredAt } from '../../rules/estates/property-storage.ts'
import { indexCampaign } from '../world/campaign-index.ts'

/** What records of ships refer to. */
export function indexFleet(table: CampaignTable) {
  const fleet = readFleet(table.journal.fleet)
  const { sites, jobs } = readPropertyOperations(table.journal.propertyOperations)
  const vessels = new Map(fleet.vessels.map((vessel) => [vessel.propertyId, vessel]))
  const properties = new Map<string, Holding>()
  const cargo = new Map<string, Holding[]>()
  for (const holding of table.holdings) {
    const { id, kind, custody } = holding
    if (kind === 'property') properties.set(id, holding)
    // `vessels` has to be filled before this loop, since goods count as cargo just when their
    // custody names a vessel. An empty ship gets no entry, so readers fall back to an empty list.
    if (!custody || !vessels.has(custody.propertyId) || !isStoredAt(holding, custody.propertyId)) continue
    const hold = cargo.get(custody.propertyId)
    if (hold) hold.push(holding)
    else cargo.set(custody.propertyId, [holding])
  }
  return {
    ...indexCampaign(table),
    fleet,
    properties,
    ships: vessels,
    cargo,
    sites: new Map(sites.map((site) => [site.propertyId, site])),
    jobs: recordsById(jobs),
    facilities: recordsById(fleet.facilities),
    crews: groupBy(fleet.aboard, ({ propertyId }) => propertyId),
    berthed: groupBy(fleet.vessels, ({ facilityId }) => facilityId),
  }
}

export type FleetIndex = ReturnType<typeof indexFleet>
