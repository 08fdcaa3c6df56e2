import { sameHashAsSeen, seenHash } from '../../base/as-seen.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { asPlayersHave } from '../../records/dm-only.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import { vesselSchema } from '../../records/fleet/vessel.ts'
import { redactForTable } from '../items/redact-unidentified.ts'
import { toldHolding, withoutAttunement } from '../items/told-holding.ts'
import { shipHolding } from './ship-records.ts'

/**
 * Changes with the ship, its cargo and the work on it. Whoever may use the ship comes to the same as the DM, so it is made
 * of what all of them see.
 */
export function shipFingerprint(table: CampaignTable, propertyId: string): string {
  return seenHash(shipState(table, propertyId))
}

export function isShipAsSeen(table: CampaignTable, propertyId: string, fingerprint: string): boolean {
  return sameHashAsSeen(shipState(table, propertyId), fingerprint)
}

const playersVessel = asPlayersHave(vesselSchema)

function shipState(table: CampaignTable, propertyId: string): object {
  const isHere = (record: { propertyId: string }) => record.propertyId === propertyId
  const vessel = readFleet(table.journal.fleet).vessels.find(isHere)
  return redactForTable(table, {
    vessel: vessel ? playersVessel(vessel) : null,
    holding: toldHolding(shipHolding(table, propertyId)),
    cargo: table.holdings
      .filter(({ custody }) => custody?.propertyId === propertyId)
      .map((lot) => withoutAttunement(toldHolding(lot))),
    jobs: readPropertyOperations(table.journal.propertyOperations).jobs.filter(isHere),
  })
}
