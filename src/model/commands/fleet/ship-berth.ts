/*
 * Changes where a ship lies. A berth command changes the facility and mode at the place where the
 * ship already is, while a teleport takes it to another location and closes its open voyages. Both
 * get the vessel under change from usableShip and make their checks before they write, then pause
 * yard work and move the ship.
 */
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { cutText } from '../../base/text.ts'
import { id, trimmed } from '../../records/fields.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import { isOpenVoyage } from '../../records/fleet/voyage.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { assertBerthAvailable } from '../../rules/fleet/assert-berth-available.ts'
import { moveShip, pauseShipWork } from '../../rules/fleet/move-ship.ts'
import { isAtShip } from '../../rules/fleet/ship-presence.ts'
import { defineShipCommand, tableAsKnown, shipTerms, usableShip } from './define-ship-command.ts'

/** Somebody who is there has a ship lie at anchor, in a dock or in a yard. */
export const shipBerth = defineShipCommand({
  kind: 'ship-berth',
  forPlayers: true,
  schema: z.strictObject({
    propertyId: id,
    /** The ship's fingerprint. */
    before: z.string(),
    facilityId: id.nullable(),
    mode: z.enum(['docked', 'dry-storage', 'shipyard']),
  }),
  describe: () => 'Change a ship’s berth',
  terms: shipTerms,
  run(work, { propertyId, facilityId, mode }) {
    const { vessel, ship } = usableShip(work, propertyId)
    const { table } = work
    const { actor } = work.context
    must(vessel.mode !== 'sailing', 'Finish or teleport the active voyage first.')
    // For a player, one own character at the ship is enough; the DM need not have anybody there.
    must(
      actor.role === 'dm' || actor.purseIds.some((purseId) => isAtShip(table, ship, purseId, actor)),
      'Visit the ship to change storage.',
    )
    if (facilityId !== null) {
      // Looked up in the table as the actor knows it, so a facility that a player's view leaves
      // out is refused in the same words as one that does not exist.
      const facility = findById(readFleet(tableAsKnown(work).journal.fleet).facilities, facilityId)
      assertBerthAvailable(table, { vessel, facility: facility ?? refuse('Choose an existing facility.'), actor })
    } else must(mode === 'docked', 'Dry storage and shipyard storage require a facility.')
    // Has to come before the assignment below, which overwrites the old berth. Sending the berth
    // that the ship already has leaves its yard work running.
    if (vessel.facilityId !== facilityId || vessel.mode !== mode)
      pauseShipWork(work, propertyId, 'Ship left its work facility; review before resuming.')
    Object.assign(vessel, { facilityId, mode })
    return { propertyId, summary: mode === 'docked' ? 'Ship docked.' : `Ship placed in ${mode.replace('-', ' ')}.` }
  },
})

/** The DM puts a ship somewhere else with all that is aboard; no time passes. */
export const shipTeleport = defineShipCommand({
  kind: 'ship-teleport',
  schema: z.strictObject({
    propertyId: id,
    destinationId: id,
    facilityId: id.nullable(),
    before: z.string(),
    reason: trimmed(0, 1000),
  }),
  describe: () => 'Teleport a ship',
  terms: shipTerms,
  run(work, { propertyId, destinationId, facilityId, reason }) {
    const { vessel } = usableShip(work, propertyId)
    const { table, fleet, context } = work
    const destination =
      findById(readMarket(table.journal.market).locations, destinationId) ?? refuse('Choose an existing destination.')
    // Without a facility there is no berth to check. With one, the destination is passed along,
    // because the vessel has not moved yet.
    if (facilityId !== null) {
      const facility =
        findById(readFleet(table.journal.fleet).facilities, facilityId) ??
        refuse('The destination facility is missing.')
      assertBerthAvailable(table, { vessel, facility, actor: context.actor, locationId: destinationId })
    }
    // The reason alone may have 1000 characters, and the words before it add 24, so the joined
    // text could reach 1024 without the cut.
    const message = cutText(`DM teleported the ship. ${reason}`.trim(), 1000)
    // Goes through all open voyages of the ship, as a mere proposal counts as open too and there
    // may be several.
    for (const voyage of fleet.voyages.filter((one) => one.propertyId === propertyId && isOpenVoyage(one)))
      Object.assign(voyage, { status: 'dm-overridden', message })
    pauseShipWork(work, propertyId, 'DM teleport moved the ship; former yard work paused for review.')
    moveShip(work, vessel, { locationId: destinationId, facilityId })
    const summary = `DM teleported ship, all cargo and aboard characters to ${destination.name}; no travel time or expense. ${reason}`
    return { propertyId, summary: summary.trim() }
  },
})
