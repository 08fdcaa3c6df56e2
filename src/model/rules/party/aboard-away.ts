/*
 * Compares where a character aboard a ship is stored to be with where the party's groups are, and
 * refuses trade when no group is there.
 */
import { must, refuse } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import { locationChain } from '../../records/places/location-chain.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { storedPlacement } from './character-placement.ts'
import { groupLocationIds } from './party-groups.ts'

/** Whether somebody is at sea, or in a port where nobody of the party is. */
export function isAboardAway(table: CampaignTable, purseId: string): boolean {
  if (!readFleet(table.journal.fleet).aboard.some((entry) => entry.purseId === purseId)) return false
  const locationId = storedPlacement(table, purseId)?.locationId ?? null
  const here = new Set(locationChain(readMarket(table.journal.market), locationId).map((location) => location.id))
  // One group anywhere in the chain is enough. Groups without a location are skipped, so two
  // unknown places don't count as the same.
  return !groupLocationIds(table).some((groupLocation) => groupLocation !== null && here.has(groupLocation))
}

/** Whoever is away aboard can't trade where the party does. */
export function assertNotAboardAway(table: CampaignTable, purseId: string): void {
  if (!isAboardAway(table, purseId)) return
  // Without a stored position the check above worked with a null location, so this message has to
  // come before the one about the port.
  must(storedPlacement(table, purseId), 'Aboard character position is missing.')
  refuse(
    "This character is aboard a ship away from the party market. Trade at the ship's port through reviewed manager orders or ask the DM to review the party location.",
  )
}
