/*
 * Puts a character's token on a map by one command, for the DM and for players. A player's command
 * also looks up the map the character is leaving, may take the old token off it, and may join or
 * split the party's groups; the DM's does neither. The map as it was opened serves all checks, and
 * new token lists are written to the draft beside it. What the move does to the groups is worked
 * out before the first write, because that step can refuse, and is applied last.
 */
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { id } from '../../records/fields.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { isGridSeen } from '../../records/world/player-grid-form.ts'
import { squarePositionSchema } from '../../records/world/square-position.ts'
import { assertPlayersTurn, canPlayerMoveToken, mapMovementMode } from '../../rules/maps/movement.ts'
import { isLand } from '../../rules/maps/party-elsewhere.ts'
import { partyToken } from '../../rules/maps/party-move.ts'
import { accessibleMaps } from '../../rules/maps/record-spots.ts'
import { tokenOf } from '../../rules/maps/token-squares.ts'
import { tokenImagePoint } from '../../rules/maps/tokens.ts'
import {
  characterPlace,
  checkZoneTravel,
  type GroupChange,
  mapOfCharacter,
  zoneTravelMessage,
} from '../../rules/world/zone-travel.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'
import { applyGroupJoinOrSplit } from '../groups/join-or-split.ts'
import { draftMap, openMap, sightOn, writeMapEvent } from './open-map.ts'
import { isFoughtAt, isGroupChange, shownCharacter, splitRequestMessage } from './leaving-places.ts'
import { assertMayStand } from './token-places.ts'

/** Somebody puts a character on a map. */
export const mapTokenClaim = defineCommand({
  kind: 'map-token-claim',
  forPlayers: true,
  anyTurn: 'players',
  countsAtOnce: true,
  schema: z.strictObject({
    mapId: id,
    grid: z.string().max(1000),
    purseId: id,
    tokenId: id,
    at: squarePositionSchema,
  }),
  describe: () => 'Place your token',
  run(context, { mapId, grid: seen, purseId, tokenId, at }) {
    const { before, actor, options } = context
    const map = openMap(context, mapId)
    const grid = map.grid ?? refuse('Configure a combat grid before placing tokens.')
    // The square in `at` has a meaning only on the grid the sender saw. On a changed grid the same
    // numbers would be another place, so the claim is refused.
    must(isGridSeen(seen, grid), 'The combat grid changed. Refresh before placing your token.')
    const purse = shownCharacter(context, purseId)
    const { name } = purse
    if (actor.role === 'player') {
      must(actor.purseIds.includes(purseId), "You can only place your own character's token.")
      must(mapMovementMode(map) === 'auto', 'The DM moves the tokens on this map.')
      must(!map.tabletop?.lockedPurseIds?.includes(purseId), `The DM has locked ${name}'s movement on this map.`)
    }
    // Spread last, `at` wins over any position that the party token brings along.
    const token = { ...partyToken(before, purse, tokenId), ...at }
    assertMayStand(map, grid, token)
    must(sightOn(context, map)(tokenImagePoint(grid, token)), 'Choose a visible square.')
    // One token per character on a map. The DM is told of the other token, while a player's
    // sentence doesn't give away that there is one.
    must(
      !tokenOf(map, purseId),
      actor.role === 'dm'
        ? `${name} already has a token on this map.`
        : "That character can't be placed here right now.",
    )
    // The id comes from the sender, so it may already be taken by another token here.
    must(!findById(map.tokens ?? [], tokenId), 'Choose a new token. Refresh and try again.')
    assertPlayersTurn(before, map, [token], actor, options)
    const from = actor.role === 'player' ? mapLeft(context, purseId, map) : undefined
    const change = actor.role === 'player' ? changeOfGroup(context, purse, map, from) : undefined

    draftMap(context, mapId).tokens = [...(map.tokens ?? []), token]
    // The old token stays where it is if either map is land or the player may not move it; the
    // character then has a token on both maps.
    const left = from && tokenOf(from, purseId)
    // Whoever takes the stairs stands on one floor, and sees no more of the other. Out of a fight, that is a move like any.
    if (from && left && ![map, from].some(isLand) && canPlayerMoveToken(before, from, left, actor)) {
      assertPlayersTurn(before, from, [left], actor, options)
      draftMap(context, from.id).tokens = from.tokens?.filter((other) => other !== left)
    }
    writeMapEvent(context, map, `${name}'s token placed`, purseId)
    if (change) applyGroupJoinOrSplit(context, { purse, change, map, at })
  },
})

function mapLeft({ before, actor }: CommandContext, purseId: string, map: MapRecord): MapRecord | undefined {
  // Without the map being entered, the answer can only be another one that the actor has access
  // to, or none.
  const others = accessibleMaps(before, actor).filter((other) => other !== map)
  return mapOfCharacter(before, others, purseId)
}

/** What the move does to the party's groups; refuses one that a player can't make. */
function changeOfGroup(
  { before, options }: CommandContext,
  purse: Purse,
  map: MapRecord,
  from: MapRecord | undefined,
): GroupChange | undefined {
  // Who stands nowhere known leaves nobody behind: no travel check, and no change of groups.
  if (characterPlace(before, purse.id, from?.id).kind === 'unknown') return undefined
  const check = checkZoneTravel(before, purse, map.id, from?.id)
  const obstacle = zoneTravelMessage(check)
  if (obstacle !== undefined) refuse(obstacle)
  if (!isGroupChange(check)) return undefined
  must(!isFoughtAt(before, options, check.from), 'Finish the encounter before leaving.')
  // A sentence here means that the move first needs leave, and it becomes the refusal. Without one
  // the change goes back to `run`, which applies it.
  const request = splitRequestMessage(check, purse.name, map.name, options)
  return request === undefined ? check : refuse(request)
}
