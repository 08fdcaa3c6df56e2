import type { ShipFacility } from '#model/records/fleet/ship-facility.ts'

/** The DM sets the terms of a dock or shipyard, or opens a new one. */
export function ShipFacilityForm(_: { before?: ShipFacility | undefined }) {
  return null
}
