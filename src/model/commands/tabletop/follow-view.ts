import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id } from '../../records/fields.ts'
import type { MapGrid } from '../../records/world/map-grid.ts'
import type { MapPoint } from '../../records/world/map-point.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { type MapToken, mapTokenSchema } from '../../records/world/map-token.ts'
import { isGridSeen } from '../../records/world/player-grid-form.ts'
import { squarePositionSchema } from '../../records/world/square-position.ts'
import { mapTabletopSettings } from '../../records/world/tabletop-settings.ts'
import { isFogRevealed } from '../../rules/maps/fog.ts'
import { followEntryPoint, nearestFreeSquare } from '../../rules/maps/follow-trip.ts'
import { mapMovementMode } from '../../rules/maps/movement.ts'
import { partyToken } from '../../rules/maps/party-move.ts'
import { sameRecord } from '../../rules/maps/same-map.ts'
import { sightPoints } from '../../rules/maps/sight.ts'
import { moveTokenTo, tokenOf } from '../../rules/maps/token-squares.ts'
import { occupiedSquares, tokenImagePoint, tokenOffsetsCanonical } from '../../rules/maps/tokens.ts'
import { placeKeyName } from '../../rules/world/place-keys.ts'
import { checkZoneTravel, zoneTravelMessage } from '../../rules/world/zone-travel.ts'
import { shownToken } from '../../view/world/player-map-view.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'
import { applyGroupJoinOrSplit } from '../groups/join-or-split.ts'
import { foughtMapId, isFoughtAt, isGroupChange, shownCharacter, splitRequestMessage } from './leaving-places.ts'
import { assertTokensFollow, draftMap, openMap, sightOn, writeMapEvent } from './open-map.ts'
import { assertMayStand } from './token-places.ts'

const schema = z.strictObject({
  mapId: id,
  grid: z.string().max(1000),
  purseId: id,
  fromMapId: id.nullable(),
  /** The character's tokens on both maps, as the player saw them. */
  beforeFrom: mapTokenSchema.nullable(),
  beforeTo: mapTokenSchema.nullable(),
  tokenId: id,
  at: squarePositionSchema,
  /** The character returns to where it stood, and not by the stairs. */
  isBack: z.literal(true).optional(),
})

/** A character goes along to the map that its player opens. */
export const mapTokenFollow = defineCommand({
  kind: 'map-token-follow',
  forPlayers: true,
  anyTurn: 'players',
  countsAtOnce: true,
  schema,
  describe: () => 'Take your token along to another map',
  run: (context, follow) => applyTokenFollow(context, follow),
})

const moved = 'Your token moved or changed. Refresh before following.'

/** `fromRequest`: the party or the DM agreed to the move, so that it needs no leave any more. */
export function applyTokenFollow(context: CommandContext, follow: z.output<typeof schema>, fromRequest = false): void {
  const { before, actor, options } = context
  const { mapId, purseId, fromMapId, tokenId, at, isBack = false } = follow
  const map = openMap(context, mapId)
  const from = fromMapId === null ? undefined : openMap(context, fromMapId)
  must(from !== map, 'Your token is already on this map.')
  if (!fromRequest) assertTokensFollow(context)
  const purse = shownCharacter(context, purseId)
  const { name } = purse
  must(context.owns(purseId), "You can only move your own character's token.")
  const grid = map.grid ?? refuse('This map has no combat grid. Tokens follow only onto gridded maps.')
  must(isGridSeen(follow.grid, grid), 'The combat grid changed. Refresh before moving your token.')
  for (const each of from ? [map, from] : [map]) assertMayLeave(context, each, { name, purseId, stays: from ?? each })

  const check = checkZoneTravel(before, purse, mapId, fromMapId)
  const obstacle = zoneTravelMessage(check)
  if (obstacle !== undefined) refuse(obstacle)
  const change = isGroupChange(check) ? check : undefined
  if (change && isFoughtAt(before, options, change.from))
    refuse(`Finish the encounter before leaving ${placeKeyName(before, change.from)}.`)
  const request = fromRequest || actor.role === 'dm' ? undefined : splitRequestMessage(check, name, map.name, options)
  if (request !== undefined) refuse(request)

  const [left, known] = [from && tokenOf(from, purseId), tokenOf(map, purseId)]
  for (const [token, seen, on] of [
    [left, follow.beforeFrom, from],
    [known, follow.beforeTo, map],
  ] as const) {
    must(isAsSeen(context, token, seen) || (seen === null && on && isCovered(context, on, token)), moved)
    must(actor.role === 'dm' || !token?.locked, `The DM has locked ${name}'s token.`)
  }
  if (from && left) draftMap(context, from.id).tokens = from.tokens?.filter((token) => token !== left)

  const isSeen = sightOn(context, map)
  let square = known ?? at
  if (!known || !isSeen(tokenImagePoint(grid, known))) {
    must(known || !findById(map.tokens ?? [], tokenId), 'Choose a new token. Refresh and try again.')
    const wanted = moveTokenTo(
      known ?? (left ? { ...withoutFight(left), id: tokenId } : partyToken(before, purse, tokenId)),
      at,
    )
    const shared = sharedSide(map)
    const entrance = from && followEntryPoint(before, { purse, from: sharedSide(from), to: shared })
    const entered = placeInSight(shared, grid, wanted, { isSeen, from, entrance, isBack })
    const token = change && from ? { ...entered, cameFrom: from.id } : entered
    assertMayStand(map, grid, token)
    square = token
    const others = map.tokens ?? []
    draftMap(context, mapId).tokens = known
      ? others.map((other) => (other === known ? token : other))
      : [...others, token]
  }
  writeMapEvent(context, map, `${name}'s token followed to ${map.name}`, purseId)
  if (change) applyGroupJoinOrSplit(context, { purse, change, map, at: square })
}

/** Whoever had to give way to somebody hidden, or came out of stairs that only the DM knows, would know of them. */
function sharedSide(map: MapRecord): MapRecord {
  const { tokens, connected } = map
  const isShared = ({ visibility }: Pick<MapToken, 'visibility'>) => visibility === 'party'
  return {
    ...map,
    ...(tokens && { tokens: tokens.filter(isShared) }),
    ...(connected && { connected: { ...connected, links: connected.links.filter(isShared) } }),
  }
}

interface Arrival {
  isSeen: (point: MapPoint) => boolean
  from: MapRecord | undefined
  entrance: MapPoint | undefined
  isBack: boolean
}

/**
 * The token as wished. A player's device can't tell what is hidden, nor who comes through the same door meanwhile: then on
 * the nearest free square that is seen. Where nobody looks yet, whoever comes in sees from the entrance on, and only fog
 * keeps them out.
 */
function placeInSight(map: MapRecord, grid: MapGrid, token: MapToken, arrival: Arrival): MapToken {
  const { isSeen, from, entrance, isBack } = arrival
  const taken = occupiedSquares((map.tokens ?? []).filter(({ id }) => id !== token.id))
  const isFree = Array.from(occupiedSquares([token])).every((square) => !taken.has(square))
  const point = tokenImagePoint(grid, token)
  const { snap, vision, fog } = mapTabletopSettings(map)
  const isWishSeen = isSeen(point)
  // Fog over the stairs lets nobody come out elsewhere: they stand in it until the DM uncovers them.
  const stairs = from && map.connected?.links.find(({ targetMapId }) => targetMapId === from.id)
  const landing = stairs && !isSeen(stairs) && !(isBack && isWishSeen) && nearestFreeSquare(map, token, stairs)
  if (landing) return moveTokenTo(token, landing)
  if (isWishSeen && isFree && (!snap || tokenOffsetsCanonical(token))) return token
  const square =
    isWishSeen || vision === 'off' || !entrance
      ? nearestFreeSquare(map, token, point, isSeen)
      : nearestFreeSquare(map, token, entrance, (other) => isFogRevealed(other, fog))
  return moveTokenTo(token, square ?? refuse('Choose a visible square.'))
}

interface Leaving {
  name: string
  purseId: string
  /** The map that the token stays on otherwise. */
  stays: MapRecord
}

/** Nobody goes from or to a fight, and players only where the DM lets them. */
function assertMayLeave(
  { before, actor, options }: CommandContext,
  map: MapRecord,
  { name, purseId, stays }: Leaving,
): void {
  must(foughtMapId(before, options) !== map.id, `In combat: your token stays on ${stays.name}.`)
  if (actor.role === 'dm') return
  must(mapMovementMode(map) === 'auto', `The DM moves the tokens on ${map.name}.`)
  must(!map.tabletop?.lockedPurseIds?.includes(purseId), `The DM has locked ${name}'s movement on ${map.name}.`)
}

/** A player's copy doesn't tell who else may move a token. */
function isAsSeen({ actor }: CommandContext, token: MapToken | undefined, seen: MapToken | null): boolean {
  return sameRecord(token, seen) || (token !== undefined && sameRecord(shownToken(token, actor.purseIds), seen))
}

/** What binds a token to a fight stays behind. */
function withoutFight({ encounterId, combatantId, ...token }: MapToken): MapToken {
  return token
}

/** Whether fog lies over a token: its player's device can't say where it stands. */
function isCovered(context: CommandContext, map: MapRecord, token: MapToken | undefined): boolean {
  if (token?.visibility !== 'party' || !map.grid) return false
  return !sightPoints(map.grid, token, mapTabletopSettings(map)).some(sightOn(context, map))
}
