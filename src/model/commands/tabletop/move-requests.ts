/*
 * These three commands carry a player's wish to move a token from the question to the answer: one
 * stores a pending request, one takes it back, and one lets the DM decide. Asking checks the move
 * but leaves every token where it is. The request keeps the square where the token stood and the
 * one it should reach, so that approval can tell whether things changed meanwhile. Approval checks
 * the move again on the map as it is then, and moves the token itself or, towards another map,
 * through applyTokenFollow.
 */
import { canonicalJson } from '../../base/canonical-json.ts'
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import type { Actor } from '../../records/actor.ts'
import { id, trimmed } from '../../records/fields.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import type { MapToken } from '../../records/world/map-token.ts'
import type { MoveRequest } from '../../records/world/move-request.ts'
import { isGridSeen } from '../../records/world/player-grid-form.ts'
import { squarePositionSchema } from '../../records/world/square-position.ts'
import { tokenInsideGrid } from '../../records/world/token-inside-grid.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { approvalMoveAllowed, assertPlayersTurn, leaveOf } from '../../rules/maps/movement.ts'
import { playerSightTest } from '../../rules/maps/sight.ts'
import { moveTokenTo, squarePosition, tokenActingPurse, tokenOf } from '../../rules/maps/token-squares.ts'
import { tokenImagePoint } from '../../rules/maps/tokens.ts'
import { checkZoneTravel, zoneTravelMessage } from '../../rules/world/zone-travel.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'
import { playerRequests } from '../groups/player-requests.ts'
import { applyTokenFollow } from './follow-view.ts'
import { foughtMapId } from './leaving-places.ts'
import { assertTokensFollow, draftMap, openMap, sightOn, writeMapEvent } from './open-map.ts'
import { assertMayStand, isAt } from './token-places.ts'

/**
 * The request list is changed through these helpers alone; the commands below never write to it
 * themselves.
 */
const { add, decide, open, withdraw } = playerRequests<MoveRequest>('moveRequests', 5000, 'move')

/** A player asks to move a token where the DM wants to be asked. */
export const mapMoveRequest = defineCommand({
  kind: 'map-move-request',
  forPlayers: true,
  anyTurn: 'players',
  schema: z.strictObject({
    requestId: id,
    mapId: id,
    grid: z.string().max(1000),
    tokenId: id,
    before: squarePositionSchema,
    after: squarePositionSchema,
    /** Another map to which the token would go; the grid is that map's. */
    toMapId: id.optional(),
  }),
  describe: () => 'Ask for a move on a map',
  run(context, { requestId, mapId, grid: seen, tokenId, before: from, after: to, toMapId }) {
    const { before, actor, options, now } = context
    const map = openMap(context, mapId)
    // Without toMapId this is the very same object as map, and the comparisons by identity below
    // tell a step on one map from a change of maps by that.
    const target = toMapId === undefined ? map : openMap(context, toMapId)
    const grid = target.grid ?? refuse('Configure a combat grid before moving tokens.')
    must(isGridSeen(seen, grid), 'The combat grid changed. Refresh before moving tokens.')
    must(actor.role === 'player', 'The DM moves tokens directly.')
    const token = findById(map.tokens ?? [], tokenId)
    // A request rests on what the player saw. If the token stands elsewhere by now, the request is
    // refused, not adjusted.
    if (!token || !isAt(token, from)) return refuse('This token moved or changed. Refresh before asking.')
    const moved = moveTokenTo(token, to)
    if (target === map) {
      must(approvalMoveAllowed(before, map, token, actor), "You can't move this token on this map.")
      must(sightOn(context, map)(tokenImagePoint(grid, moved)), 'Choose a visible square.')
      assertPlayersTurn(before, map, [moved], actor, options)
    } else assertMayAskToLeave(context, map, target, token)
    assertMayStand(target, grid, moved)
    // The client chooses the id, and it is compared with stored requests of any status, so one
    // that was already decided can't be sent again under the same id.
    const requests = before.journal.world?.moveRequests ?? []
    must(!findById(requests, requestId), 'This request was already sent.')

    // A token has at most one pending request on a map. Whoever asked earlier, that request ends
    // before the new one is added, so the DM never has to choose between two squares for one
    // token.
    for (const earlier of requests)
      if (earlier.status === 'pending' && earlier.mapId === mapId && earlier.tokenId === tokenId)
        decide(context, earlier.id, { status: 'withdrawn', reason: 'Replaced by a newer move.' })
    // The request is stored under the purse that acts for the token; the DM's decision later
    // judges the move with that purse alone.
    const purseId = tokenActingPurse(token, actor) ?? refuse("You can't move this token on this map.")
    add(context, {
      id: requestId,
      mapId,
      purseId,
      tokenId,
      before: squarePosition(token),
      after: squarePosition(to),
      ...(target !== map && { toMapId: target.id }),
      status: 'pending',
      createdAt: now,
    })
    // Nothing has moved yet. The purse goes along so that players hear of it too if the map is
    // open to them.
    return writeMapEvent(context, map, `${token.label}: move waiting for the DM`, purseId)
  },
})

/** Where the DM wants to be asked for moves, an entrance asks, too. */
function assertMayAskToLeave(context: CommandContext, from: MapRecord, to: MapRecord, token: MapToken): void {
  // Only a player's own, unlocked character may ask to leave, and only where the two maps together
  // call for approval. A fight on either map holds it back, and so does whatever hinders travel
  // between the zones.
  const { before, actor, options } = context
  assertTokensFollow(context)
  const purse = findById(before.purses, token.entityId ?? '')
  const isOwn = token.kind === 'character' && purse !== undefined && actor.purseIds.includes(purse.id)
  if (!isOwn || token.locked || leaveOf([from, to], purse.id) !== 'approval')
    return refuse("You can't move this token on this map.")
  const fought = foughtMapId(before, options)
  must(fought !== from.id && fought !== to.id, 'Finish the encounter before leaving.')
  const obstacle = zoneTravelMessage(checkZoneTravel(before, purse, to.id, from.id))
  return obstacle === undefined ? undefined : refuse(obstacle)
}

/**
 * Tokens need no change here, since a pending request never moved one.
 */
export const mapMoveRequestWithdraw = defineCommand({
  kind: 'map-move-request-withdraw',
  forPlayers: true,
  anyTurn: 'players',
  schema: z.strictObject({ requestId: id }),
  describe: () => 'Withdraw a move on a map',
  run(context, { requestId }) {
    withdraw(context, requestId)
  },
})

/**
 * What can't happen any more ends the request as cancelled. What the DM can still put right is
 * refused by throwing instead, which leaves the request pending for another try.
 */
export const mapMoveRequestReview = defineCommand({
  kind: 'map-move-request-review',
  onlyDm: 'Only the DM can approve or deny moves.',
  countsAtOnce: true,
  answers: 'move',
  schema: z.strictObject({ requestId: id, approve: z.boolean(), reason: trimmed(0, 300).optional() }),
  describe: () => 'Decide about a move on a map',
  run(context, { requestId, approve, reason }) {
    const { before } = context
    const request = open(context, requestId)
    // Looked up without openMap, because a map that is gone must not keep the DM from denying or
    // closing the request.
    const map = findById(readWorld(before.journal.world).maps, request.mapId)
    const token = findById(map?.tokens ?? [], request.tokenId)
    // Closes the request and tells the same sentence as an event. Without a map there is nobody to
    // ask whether it is open, so the event is written directly.
    const end = (status: MoveRequest['status'], sentence: string) => {
      decide(context, requestId, { status, reason: sentence })
      const event = { summary: sentence, purseId: request.purseId }
      if (map) writeMapEvent(context, map, event.summary, event.purseId)
      else context.writeEvent(event)
    }
    // An empty reason counts as none, so the default sentence replaces it, too.
    if (!approve) return end('denied', reason || `${token?.label ?? 'The token'} stays where it is.`)
    if (!map?.grid || !token) return end('cancelled', 'The token is no longer on this map.')
    if (!isAt(token, request.before)) return end('cancelled', `${token.label} moved since; the request was cancelled.`)
    if (request.toMapId !== undefined) {
      const to = findById(readWorld(before.journal.world).maps, request.toMapId)
      if (!to?.grid) return end('cancelled', 'The other map is no longer there.')
      // The character may already have a token on the other map. Then that one is used with its
      // own id; otherwise the id of the token that leaves is kept.
      const known = tokenOf(to, request.purseId)
      applyTokenFollow(
        context,
        {
          mapId: to.id,
          grid: canonicalJson(to.grid),
          purseId: request.purseId,
          fromMapId: map.id,
          beforeFrom: token,
          beforeTo: known ?? null,
          tokenId: known?.id ?? token.id,
          at: request.after,
        },
        true,
      )
      return decide(context, requestId, { status: 'approved' })
    }
    // The grid may have shrunk since: a token of one square that asked for column 9 of ten no
    // longer fits when only eight columns are left.
    const moved = moveTokenTo(token, request.after)
    if (!tokenInsideGrid(map.grid, moved)) return end('cancelled', 'The grid changed; the request was cancelled.')
    const asker: Actor = { id: 'asker', name: '', role: 'player', purseIds: [request.purseId] }
    if (!approvalMoveAllowed(before, map, token, asker))
      return end('cancelled', 'Player movement on this map changed; the request was cancelled.')
    // Sight is tested from the present state, and failing it keeps the request pending: the DM can
    // uncover the place and approve again.
    must(
      playerSightTest(before, map, asker)(tokenImagePoint(map.grid, moved)),
      `The destination isn't visible to ${token.label} any more. Deny the move, or reveal it first.`,
    )
    assertPlayersTurn(before, map, [moved], asker, context.options)
    placeToken(context, map, moved)
    decide(context, requestId, { status: 'approved' })
    return writeMapEvent(context, map, `${token.label} moved (approved by the DM)`, request.purseId)
  },
})

function placeToken(context: CommandContext, map: MapRecord, moved: MapToken): void {
  // The list is built from the map as it was before the command, with one token exchanged. A
  // second call within the same command would therefore undo the first.
  draftMap(context, map.id).tokens = map.tokens?.map((token) => (token.id === moved.id ? moved : token))
}
