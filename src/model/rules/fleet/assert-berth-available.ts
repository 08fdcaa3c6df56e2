import { must } from '../../base/refusal.ts'
import type { Rights } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import type { ShipFacility } from '../../records/fleet/ship-facility.ts'
import type { Vessel } from '../../records/fleet/vessel.ts'
import { remedied } from '../estates/remedies.ts'
import { canUseFacility } from '../estates/storage-access.ts'
import { shipHolding } from './ship-records.ts'

interface Berthing {
  vessel: Pick<Vessel, 'propertyId' | 'stats'>
  facility: ShipFacility
  actor: Rights
  /** Where the ship will be by then; else where it is. */
  locationId?: string
  /** The campaign's ships by now, while days pass. */
  vessels?: readonly Vessel[]
}

/** Refuses a dock or shipyard that has no place for a ship. */
export function assertBerthAvailable(
  table: CampaignTable,
  { vessel, facility, actor, locationId, vessels = readFleet(table.journal.fleet).vessels }: Berthing,
): void {
  const { propertyId, stats } = vessel
  must(canUseFacility(table, facility, actor), 'This shipyard is private.')
  must(
    facility.locationId === (locationId ?? shipHolding(table, propertyId).locationId),
    "Travel to the facility's location first.",
  )
  must(stats.lengthFeet <= facility.maxLengthFeet, 'This ship is too long for the facility.')
  const others = vessels.filter(
    (other) => other.facilityId === facility.id && other.propertyId !== propertyId && other.mode !== 'sailing',
  )
  must(others.length < facility.slots, remedied('This facility has no available berth/storage slots.'))
}
