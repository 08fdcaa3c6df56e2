import { canonicalJson } from '../../base/canonical-json.ts'
import { findById } from '../../base/index-of-id.ts'
import type { Rights } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { MapPoint } from '../../records/world/map-point.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import type { MapToken } from '../../records/world/map-token.ts'
import type { SquarePosition } from '../../records/world/square-position.ts'
import { tabletopSessionOf } from '../../records/world/tabletop-session.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { currentGroupId, groupPlace } from '../party/party-groups.ts'
import { checkZoneTravel, type GroupChange, mapOfCharacter, type ZoneTravelCheck } from '../world/zone-travel.ts'
import { defaultFormation, formationPlacement } from './formation.ts'
import { gridSquareAt } from './measure.ts'
import { activeCombatOnMap, leaveOf } from './movement.ts'
import { mapEntryView } from './party-move.ts'
import { accessibleMaps } from './record-spots.ts'
import { squarePosition, tokenOf } from './token-squares.ts'

/** A character whose token is on another map than the one that it goes to. */
export interface Follower {
  purse: Purse
  from: MapRecord
  to: MapRecord
}

/** The characters that go along with their player to a map; none while the DM hasn't turned that on. */
export function followersTo(table: CampaignTable, seat: Rights, mapId: string): Follower[] {
  const maps = accessibleMaps(table, seat)
  const to = findById(maps, mapId)
  if (seat.role !== 'player' || !to?.grid || !tabletopSessionOf(readWorld(table.journal.world)).followView) return []
  return seat.purseIds.flatMap((purseId) => {
    const purse = findById(table.purses, purseId)
    const others = maps.filter((map) => map !== to)
    const from = mapOfCharacter(table, others, purseId)
    // One that fog covers stays: its player's device can't say where it left.
    return purse?.kind === 'character' && from && tokenOf(from, purseId) ? [{ purse, from, to }] : []
  })
}

/** Whether a fight is played on a map. Players know only of those that the DM shows. */
export function isFightOn(table: CampaignTable, { id }: MapRecord): boolean {
  const { presentation } = tabletopSessionOf(readWorld(table.journal.world))
  return presentation?.mapId === id || activeCombatOnMap(table, id) !== undefined
}

/** What comes of a character's wish to go to another map. */
export type FollowTrip =
  | Extract<ZoneTravelCheck, { kind: 'refused' | 'far' }>
  | { kind: 'fight' }
  /** The token stays without a word: the DM moves it, or it stands in the fight already. */
  | { kind: 'held' }
  /** The DM keeps the party together. */
  | { kind: 'kept'; change: GroupChange }
  /** Nobody else finds room there. */
  | { kind: 'full' }
  /** The party or the DM has a say in it. */
  | { kind: 'ask'; command: ReturnType<typeof requestCommand> }
  /** The DM wants to be asked for every move. */
  | { kind: 'ask-dm'; command: ReturnType<typeof moveRequestCommand> }
  | { kind: 'go'; command: ReturnType<typeof followCommand> }

interface TripOptions {
  newId: () => string
  /** Where it stood before it left; without it, the free square nearest to the way in. */
  at?: SquarePosition
  /** The fight is over that a map still shows. */
  isFightOver?: boolean
}

/** Plans a character's way to another map. The way back is planned by the same rules. */
export function planFollowTrip(
  table: CampaignTable,
  { purse, from, to }: Follower,
  { newId, at, isFightOver = false }: TripOptions,
): FollowTrip {
  const [left, known] = [tokenOf(from, purse.id), tokenOf(to, purse.id)]
  if (!isFightOver && (isFightOn(table, from) || isFightOn(table, to))) return { kind: known ? 'held' : 'fight' }
  const leave = leaveOf([from, to], purse.id)
  if (left?.locked || leave === 'off' || isAskedFor(table, purse, to)) return { kind: 'held' }
  const check = checkZoneTravel(table, purse, to.id, from.id)
  if (check.kind === 'refused' || check.kind === 'far') return check
  const isAsked = check.kind !== 'same' && !check.rule.allow
  if (isAsked && check.rule.rule === 'block') return { kind: 'kept', change: check }
  const square = (known && squarePosition(known)) ?? at ?? (left && entrySquare(table, { purse, from, to }, left))
  if (!square) return { kind: 'full' }
  const trip: Trip = { purse, from, to, left, known, square, isBack: at !== undefined, id: newId() }
  if (leave === 'approval' && left) return { kind: 'ask-dm', command: moveRequestCommand({ ...trip, left }) }
  return isAsked ? { kind: 'ask', command: requestCommand(trip) } : { kind: 'go', command: followCommand(trip) }
}

interface Trip extends Follower {
  left: MapToken | undefined
  known: MapToken | undefined
  square: SquarePosition
  isBack: boolean
  id: string
}

const requestCommand = ({ purse, from, to, square, id }: Trip) => ({
  kind: 'zone-request' as const,
  requestId: id,
  purseId: purse.id,
  fromMapId: from.id,
  toMapId: to.id,
  grid: canonicalJson(to.grid ?? null),
  at: square,
})

const moveRequestCommand = ({ from, to, left, square, id }: Trip & { left: MapToken }) => ({
  kind: 'map-move-request' as const,
  requestId: id,
  mapId: from.id,
  toMapId: to.id,
  grid: canonicalJson(to.grid ?? null),
  tokenId: left.id,
  before: squarePosition(left),
  after: square,
})

/** Whether the DM has been asked already. */
function isAskedFor({ journal }: CampaignTable, { id }: Purse, to: MapRecord): boolean {
  return (journal.world?.moveRequests ?? []).some(
    ({ status, purseId, toMapId }) => status === 'pending' && purseId === id && toMapId === to.id,
  )
}

const followCommand = ({ purse, from, to, left, known, square, isBack, id }: Trip) => ({
  kind: 'map-token-follow' as const,
  mapId: to.id,
  grid: canonicalJson(to.grid ?? null),
  purseId: purse.id,
  fromMapId: from.id,
  beforeFrom: left ?? null,
  beforeTo: known ?? null,
  tokenId: known?.id ?? left?.id ?? id,
  at: square,
  ...(isBack && ({ isBack } as const)),
})

function entrySquare(table: CampaignTable, follower: Follower, token: MapToken): SquarePosition | undefined {
  // A player's copy doesn't tell what is hidden: the room looks for a square that is seen.
  return nearestFreeSquare(follower.to, token, followEntryPoint(table, follower))
}

/** Where somebody comes in: at the entrance from the other map, else at the party, else where the map opens from there. */
export function followEntryPoint(table: CampaignTable, { purse, from, to }: Follower): MapPoint {
  const entrance = to.connected?.links.find(({ targetMapId }) => targetMapId === from.id)
  if (entrance) return entrance
  const { position } = groupPlace(table, currentGroupId(table, purse.id))
  const { mapId, x, y } = position ?? {}
  if (mapId === to.id && x !== undefined && y !== undefined) return { x, y }
  return mapEntryView(from, to)
}

/** The free square nearest to a point, of those that are seen. */
export function nearestFreeSquare(
  { grid, tokens = [] }: MapRecord,
  token: MapToken,
  point: MapPoint,
  isSeen?: (point: MapPoint) => boolean,
): SquarePosition | undefined {
  if (!grid) return undefined
  const { tokens: placed } = formationPlacement({
    grid,
    others: tokens.filter(({ id }) => id !== token.id),
    tokens: [token],
    anchor: gridSquareAt(grid, point) ?? { column: 0, row: 0 },
    formation: defaultFormation,
    walls: [],
    ...(isSeen && { isSeen }),
  })
  return placed[0] && squarePosition(placed[0])
}
