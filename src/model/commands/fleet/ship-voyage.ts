/*
 * Takes a voyage from proposal to departure, and also records that it is cancelled, denied or goes
 * on after a stop. The voyage sent is held against the stored one: its course is fixed once it is
 * underway, and its progress can't be changed here at all. Players get no further than proposals
 * of their own. When a voyage first becomes active, depart checks the ship and moves it out of its
 * berth, and after that the record is saved.
 */
import { sameCanonical } from '../../base/canonical-json.ts'
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { countOf } from '../../base/text.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import type { Vessel } from '../../records/fleet/vessel.ts'
import { isOpenVoyage, type Voyage, voyageSchema } from '../../records/fleet/voyage.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { minutesOfDay } from '../../rules/finance/campaign-minute.ts'
import { moveShip, pauseShipWork } from '../../rules/fleet/move-ship.ts'
import { portSquare } from '../../rules/fleet/port-square.ts'
import { mappedVoyageMinutes } from '../../rules/fleet/voyage-duration.ts'
import { voyageReadiness } from '../../rules/fleet/voyage-readiness.ts'
import type { CommandContext } from '../command-context.ts'
import { replaceRecord } from '../estates/define-estate-command.ts'
import { defineShipCommand, type ShipCommandWork, tableAsKnown, usableShip } from './define-ship-command.ts'

/** Somebody proposes a voyage; the DM changes it, lets the ship depart, or says no. */
export const shipVoyage = defineShipCommand({
  kind: 'ship-voyage',
  forPlayers: true,
  schema: z.strictObject({ before: voyageSchema.nullable(), voyage: voyageSchema }),
  describe: () => 'Plan a voyage',
  // Compared with the voyage as the actor is shown it, because the copy sent back was taken from
  // that same view.
  terms: (_, { voyage, before }, __, context) => ({ [voyageChanged]: [shownVoyage(context, voyage.id), before] }),
  run(work, { voyage }) {
    const { context, table, fleet } = work
    const { vessel, ship } = usableShip(work, voyage.propertyId)
    // Looked up in the full table, so that a voyage which is hidden from a player still counts as
    // existing and can't be sent as a new one under the same id.
    const stored = findById(readFleet(table.journal.fleet).voyages, voyage.id)
    // Of a route over a map that is closed to them, players have nothing to send back.
    must(!stored || shownVoyage(context, voyage.id), voyageChanged)
    must(!stored || isOpenVoyage(stored), 'This voyage is already closed.')
    // An open voyage past its proposal, which includes one that is blocked.
    const isUnderway = stored !== undefined && stored.status !== 'proposed'
    if (isUnderway)
      must(
        sameCanonical(courseOf(stored), courseOf(voyage)),
        'An underway route and its duration cannot change. Use DM teleport for an override.',
      )
    // A proposal whose map or port is no more what it was can still be turned down.
    else if (isOpenVoyage(voyage)) assertCourse(work, vessel, voyage)
    // The ship's id is part of the progress, so a stored voyage can't be handed to another ship
    // either.
    if (stored)
      must(
        sameCanonical(progressOf(stored), progressOf(voyage)),
        'Voyage progress changes only through approved downtime.',
      )
    else
      must(
        sameCanonical(progressOf(voyage), { ...noProgress, propertyId: ship.id }) &&
          voyage.originId === ship.locationId,
        "A new voyage starts at the ship's current location with no elapsed time or spending.",
      )
    if (context.actor.role === 'player') assertProposal(work, stored, voyage)
    // Holds for the DM as well: other states, such as 'blocked', can't be set by hand.
    must(dmDecisions.has(voyage.status), 'Use downtime for arrival/progress and teleport for DM movement.')
    // Once underway, a voyage can't be cancelled or denied here, which would close it and leave
    // the ship at sea.
    must(
      !isUnderway || voyage.status === 'active',
      'Use DM Teleport Ship to place a voyage already underway, then close it.',
    )
    // Runs once, when a voyage becomes active. One that was blocked goes on without it, and one
    // that the DM sends as active from the start departs at once.
    if (voyage.status === 'active' && !isUnderway) depart(work, vessel, voyage)

    const isResumed = stored?.status === 'blocked'
    // Whoever asked first stays the requester, even after the DM approves, and what was sent in
    // that field is ignored: assertProposal goes by it to tell whose proposal a player may change.
    const saved = {
      ...voyage,
      // Why it had stopped isn't how things stand.
      ...(isResumed && { message: 'Goes on with the next approved downtime.' }),
      requestedBy: stored?.requestedBy ?? context.actor.id,
    }
    replaceRecord(fleet.voyages, saved, ({ id }) => id === voyage.id)
    const days = countOf(voyage.durationMinutes / minutesOfDay, 'downtime day')
    const isPlanned = voyage.status === 'proposed' || voyage.status === 'active'
    return { propertyId: ship.id, summary: `Voyage ${voyage.status}${isPlanned ? `; ${days} proposed` : ''}.` }
  },
})

const voyageChanged = 'The voyage changed. Reload before reviewing.'

/**
 * Gives undefined for a voyage that the actor's view leaves out, just as for one that doesn't
 * exist.
 */
const shownVoyage = (context: CommandContext, id: string) =>
  findById(readFleet(tableAsKnown({ context }).journal.fleet).voyages, id)

const dmDecisions: ReadonlySet<string> = new Set(['proposed', 'active', 'cancelled', 'denied'])

/**
 * Payer and crew are not part of the course, so the DM can still change them underway.
 */
const courseOf = ({ mapRoute, durationMinutes, originId, destinationId }: Voyage) => [
  mapRoute,
  durationMinutes,
  originId,
  destinationId,
]

const progressOf = ({ propertyId, elapsedMinutes, spentCopper, travelExpenseRemainder }: Voyage) => ({
  propertyId,
  elapsedMinutes,
  spentCopper,
  travelExpenseRemainder,
})
/**
 * Has no ship's id; the check of a new voyage adds it before comparing.
 */
const noProgress = { elapsedMinutes: 0, spentCopper: 0, travelExpenseRemainder: 0 }

/** Where a voyage leads, and over a map how long it takes, as far as whoever proposes it may know. */
function assertCourse(work: ShipCommandWork, { stats }: Vessel, voyage: Voyage): void {
  // Ports and maps are looked up as the actor knows them, so a refusal does not tell a player that
  // a hidden one exists.
  const known = tableAsKnown(work)
  const { originId, destinationId, durationMinutes, mapRoute } = voyage
  must(findById(readMarket(known.journal.market).locations, destinationId), 'Choose an existing destination.')
  // Without a map there is nothing to measure, and the duration stands as it was sent.
  if (!mapRoute) return
  const { mapId, grid, points } = mapRoute
  const map = findById(readWorld(known.journal.world).maps, mapId)
  // The points were laid on the grid that came with the route, so they mean nothing if the map's
  // grid is now another. The DM may also use a map that is not shared.
  if (!map || !sameCanonical(map.grid, grid) || !(map.visible || work.context.actor.role === 'dm'))
    return refuse('The route map/grid changed or is not shared. Review a fresh route.')
  const ends = [portSquare(map, originId), portSquare(map, destinationId)]
  // Both ports must have a square at all: two missing ones could otherwise match a route without
  // points.
  must(
    ends.every(Boolean) && sameCanonical(ends, [points[0], points.at(-1)]),
    'Route endpoints must use reviewed origin and destination anchors.',
  )
  // Worked out afresh from the route and the ship's present speed. If the speed changed after the
  // proposal, the old duration no longer fits and has to be sent anew before departure.
  const minutes = mappedVoyageMinutes(mapRoute, stats.milesPerDay)
  must(minutes > 0, 'A mapped voyage needs a nonzero route and ship travel speed.')
  must(
    durationMinutes === minutes,
    'Mapped voyage duration must match its reviewed grid distance and ship travel speed.',
  )
}

function assertProposal(work: ShipCommandWork, stored: Voyage | undefined, voyage: Voyage): void {
  // Both the stored and the sent state must be a proposal, so a player can change one but can't
  // approve or cancel it.
  const isOpen = voyage.status === 'proposed' && (!stored || stored.status === 'proposed')
  must(
    isOpen &&
      (!stored || stored.requestedBy === work.context.actor.id) &&
      [voyage.payerId, ...voyage.crewPurseIds].every((purseId) => work.context.owns(purseId)),
    'Propose travel using your own payer and crew; the DM approves it.',
  )
}

function depart(work: ShipCommandWork, vessel: Vessel, voyage: Voyage): void {
  const { propertyId, originId } = voyage
  // A ship at anchor passes too, as it is 'docked' without a facility.
  must(vessel.mode === 'docked', 'Launch from dry storage/shipyard before approving travel.')
  // Asks for the ship's present place, since it may have been moved after the voyage was proposed;
  // a ship that is not found fails here as well.
  must(work.goods.find(propertyId)?.locationId === originId, 'The voyage origin changed.')
  // Readiness is judged on a copy that is already sailing and out of its berth, so the vessel
  // itself is unchanged if there is a reason to refuse.
  const reason = voyageReadiness(work, { ...vessel, mode: 'sailing', facilityId: null }, voyage)
  if (reason) refuse(reason)
  pauseShipWork(work, propertyId, 'Ship departed; yard work paused for review.')
  // Null stands where a teleport gives a location and facility: a ship underway lies at neither.
  moveShip(work, vessel, null)
}
