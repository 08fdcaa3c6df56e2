import { seenHash } from '../../base/as-seen.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { asPlayersHave } from '../../records/who-reads.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import { vesselSchema } from '../../records/fleet/vessel.ts'
import { redactForTable } from '../items/redact-unidentified.ts'
import { toldHolding, withoutAttunement } from '../items/told-holding.ts'
import { shipHolding } from './ship-records.ts'

/**
 * Changes with the ship and where it lies: what somebody decides on who has it mended, moved or boarded. What is stowed, paid
 * and worked on there goes on meanwhile. Whoever may use the ship comes to the same as the DM, so it is made of what all of
 * them see.
 */
export function shipFingerprint(table: CampaignTable, propertyId: string): string {
  return seenHash(shipAsDecidedOn(table, propertyId))
}

const playersVessel = asPlayersHave(vesselSchema)

function seenVessel({ journal }: CampaignTable, propertyId: string) {
  const vessel = readFleet(journal.fleet).vessels.find((one) => one.propertyId === propertyId)
  return vessel ? playersVessel(vessel) : null
}

export function shipAsDecidedOn(table: CampaignTable, propertyId: string): object {
  const { arrearsCopper: _, expenseRemainder: _rest, ...vessel } = { ...seenVessel(table, propertyId) }
  return redactForTable(table, { vessel, locationId: shipHolding(table, propertyId).locationId ?? null })
}

/** What older clients decide on. */
export function shipWithCargo(table: CampaignTable, propertyId: string): object {
  return redactForTable(table, {
    vessel: seenVessel(table, propertyId),
    holding: toldHolding(shipHolding(table, propertyId)),
    cargo: table.holdings
      .filter(({ custody }) => custody?.propertyId === propertyId)
      .map((lot) => withoutAttunement(toldHolding(lot))),
    jobs: readPropertyOperations(table.journal.propertyOperations).jobs.filter((job) => job.propertyId === propertyId),
  })
}
