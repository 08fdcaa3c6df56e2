/*
 * Takes characters aboard and ashore. What the DM sends takes effect at once, for a group or for
 * one character, while a player's command just leaves a pending request in the fleet. The DM's
 * answer finds that request by its id, and an approval then goes the same way as the DM's own
 * order, through moveCharacter. That function also clears up a group which the landing has left
 * without anybody.
 */
import { findById } from '../../base/index-of-id.ts'
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id } from '../../records/fields.ts'
import { type BoardingRequest, boardingRequestSchema } from '../../records/fleet/boarding.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import type { Vessel } from '../../records/fleet/vessel.ts'
import { mainGroupId } from '../../records/party/party-group.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { canAccessPropertyStorage } from '../../rules/estates/storage-access.ts'
import { boardCharacter, boardGroup } from '../../rules/fleet/board-ship.ts'
import { isAtShip } from '../../rules/fleet/ship-presence.ts'
import { groupMembers } from '../../rules/party/group-members.ts'
import { activeGroupId, positionGroupId } from '../../rules/party/party-groups.ts'
import { joinGroups } from '../groups/join-groups.ts'
import { defineShipCommand, shipTerms, type ShipCommandWork, usableShip } from './define-ship-command.ts'

const { action } = boardingRequestSchema.shape
type Way = BoardingRequest['action']

/** The DM sends a whole group aboard or ashore. */
export const shipBoardGroup = defineShipCommand({
  kind: 'ship-board-group',
  schema: z.strictObject({ propertyId: id, groupId: id, action, before: z.string() }),
  describe: () => 'Board or land a group',
  terms: shipTerms,
  run(work, { propertyId, groupId, action: way }) {
    const { vessel } = usableShip(work, propertyId)
    // boardGroup both makes the move and returns the text for the campaign's history.
    return { propertyId, summary: boardGroup(work, vessel, groupId, way) }
  },
})

/** The DM sends a character aboard or ashore; players ask for it. */
export const shipBoard = defineShipCommand({
  kind: 'ship-board',
  forPlayers: true,
  batchable: true,
  schema: z.strictObject({ propertyId: id, purseId: id, action, before: z.string() }),
  describe: () => 'Board or leave a ship',
  terms: shipTerms,
  run(work, { id: requestId, propertyId, purseId, action: way }) {
    const { vessel, ship } = usableShip(work, propertyId)
    const { table, fleet, context } = work
    const { actor } = context
    must(work.context.owns(purseId), 'Request movement only for your assigned character.')
    // The DM's order ends here, so the rules below about presence, mooring and waiting requests
    // bind players alone.
    if (actor.role === 'dm') {
      moveCharacter(work, vessel, purseId, way)
      return { propertyId, summary: `A character ${way === 'board' ? 'boarded' : 'left'} ${ship.name}.` }
    }
    must(
      findById(table.purses, purseId)?.kind === 'character' &&
        vessel.mode !== 'sailing' &&
        isAtShip(table, ship, purseId, actor),
      'Be present at a moored ship to request boarding/disembarking.',
    )
    // The direction is not compared: somebody who waits to board this ship can't ask to leave it
    // as well. A request for another ship, or one already answered, does not count.
    const isWaiting = (request: BoardingRequest) =>
      request.status === 'pending' && request.purseId === purseId && request.propertyId === propertyId
    must(!fleet.boarding.some(isWaiting), 'This character already has a pending boarding request.')
    const requestedBy = actor.id
    // The request takes the id of the command that made it. Nobody moves until the DM answers.
    fleet.boarding.push({ id: requestId, propertyId, purseId, action: way, status: 'pending', requestedBy })
    return { propertyId, summary: `A character asks to ${wayOf(way, ship)}.` }
  },
})

const requestChanged = 'This boarding request changed or is already reviewed.'

/** The DM answers somebody who wants aboard or ashore. */
export const shipBoardReview = defineShipCommand({
  kind: 'ship-board-review',
  answers: 'boarding',
  schema: z.strictObject({ requestId: id, before: boardingRequestSchema, approve: z.boolean() }),
  describe: () => 'Decide about boarding a ship',
  // The whole request is compared with the copy the DM saw, so an answer to one that has since
  // been decided or altered is refused.
  terms: ({ journal }, { requestId, before }) => ({
    [requestChanged]: [findById(readFleet(journal.fleet).boarding, requestId), before],
  }),
  run(work, { requestId, approve }) {
    const { table, fleet } = work
    // The same request twice: the one from the table is read, the one from the fleet under change
    // receives the new status.
    const known = findById(readFleet(table.journal.fleet).boarding, requestId)
    const request = fleet.boarding.find((candidate) => candidate.id === requestId)
    must(request && known?.status === 'pending', requestChanged)
    const { propertyId, purseId, action: way } = known
    const { vessel, ship } = usableShip(work, propertyId)
    // Access is checked for an approval alone, so the DM can still deny a request after the
    // character has lost the use of the ship.
    if (approve) {
      must(mayStillUse(work, known), 'The requester no longer has ship access.')
      moveCharacter(work, vessel, purseId, way)
    }
    request.status = approve ? 'approved' : 'denied'
    return { propertyId, summary: `A character’s request to ${wayOf(way, ship)} was ${request.status}.` }
  },
})

/** Names nobody: players who share the ship read it, and may not know all who are aboard. */
const wayOf = (way: Way, { name }: { name: string }) => `${way === 'board' ? 'board' : 'leave'} ${name}`

/**
 * Asks as a player who holds just this one purse. The actor here is the DM, whose own access would
 * tell nothing about the requester's.
 */
function mayStillUse({ table, stored }: ShipCommandWork, { propertyId, purseId }: BoardingRequest): boolean {
  return canAccessPropertyStorage(table, stored, propertyId, { role: 'player', purseIds: [purseId] })
}

/** A group whose last one comes ashore among others ends with them, or nobody could leave the ship. */
function moveCharacter(work: ShipCommandWork, vessel: Vessel, purseId: string, way: Way): void {
  // The character moves first, in the draft; the table goes on showing how things stood before,
  // and the steps below need both.
  const { context, table } = work
  boardCharacter(work, vessel, purseId, way)
  if (way === 'board') return
  // The entry of the one who landed is read from the table, as it names the group that the
  // character left to go aboard.
  const { aboard } = readFleet(table.journal.fleet)
  const left = activeGroupId(table, aboard.find((entry) => entry.purseId === purseId)?.returnGroupId)
  const landed = context.draft.journal.world?.characterPositions.find((position) => position.purseId === purseId)
  const joined = landed && positionGroupId(landed)
  // Nothing needs joining if the old group is the main one, if the character has no position in
  // the world, or if the character landed in the old group itself.
  if (left === mainGroupId || joined === undefined || joined === left) return
  // Everybody else who may still come back to a group: the others aboard and those away on
  // downtime.
  const returning = [
    ...aboard.filter((entry) => entry.purseId !== purseId),
    ...readWorld(table.journal.world).characterPositions.flatMap(({ downtime }) => downtime ?? []),
  ]
  // Suppose the last character of group B lands among group A. If another of B is still aboard and
  // is to return in the party, B is kept; if nobody is, and B has no members, it is joined to A.
  const isAwaited = returning.some((one) => one.returnInParty && activeGroupId(table, one.returnGroupId) === left)
  if (!isAwaited && groupMembers(table, left).length === 0) joinGroups(context, left, joined)
}
