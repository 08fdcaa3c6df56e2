/*
 * Tokens are moved here, by players or the DM, and lined up with the squares when the DM changes
 * grid mode. Both commands check each step against the map as it was before the command and gather
 * the new tokens by id. The token list is written once, after the last check, so a refusal leaves
 * all tokens where they were. Ships add their crew to the same collection, which is why carryCrews
 * has to run after the steps are checked and before the list is written.
 */
import { canonicalJson } from '../../base/canonical-json.ts'
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import { allDistinct, id } from '../../records/fields.ts'
import type { MapGrid } from '../../records/world/map-grid.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import type { MapToken } from '../../records/world/map-token.ts'
import { isGridSeen } from '../../records/world/player-grid-form.ts'
import { squarePositionSchema } from '../../records/world/square-position.ts'
import { mapTabletopSettings, tabletopSettingsSchema } from '../../records/world/tabletop-settings.ts'
import { tokenInsideGrid } from '../../records/world/token-inside-grid.ts'
import { assertPlayersTurn, canPlayerMoveToken } from '../../rules/maps/movement.ts'
import { sameSettings } from '../../rules/maps/same-map.ts'
import { crossesWall } from '../../rules/maps/sight.ts'
import { moveTokenTo } from '../../rules/maps/token-squares.ts'
import { shiftToken, tokenBox, tokenImagePoint, tokenOffsetsCanonical } from '../../rules/maps/tokens.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand, nothingChanged } from '../define-command.ts'
import { draftMap, onlyDm, openMap, sightOn, storeSettings, writeMapEvent } from './open-map.ts'
import { assertMayStand, isAt } from './token-places.ts'

/**
 * The sender says in `before` where the token stood on their screen, which shows whether it has
 * moved since.
 */
const move = z.strictObject({ tokenId: id, before: squarePositionSchema, after: squarePositionSchema })

/**
 * New tokens are kept by id, so a second step for the same token would silently replace the first.
 */
const eachOnce = (moves: readonly z.output<typeof move>[]) =>
  must(allDistinct(moves.map(({ tokenId }) => tokenId)), 'Select each token only once.')

/** Somebody moves tokens on a map. */
export const mapTokenMove = defineCommand({
  kind: 'map-token-move',
  forPlayers: true,
  anyTurn: 'players',
  countsAtOnce: true,
  schema: z.strictObject({
    mapId: id,
    /** The grid that the mover sees, in canonical JSON. */
    grid: z.string().max(1000).optional(),
    moves: z.array(move).min(1).max(100),
    ignoreWalls: z.boolean().default(false),
  }),
  describe: () => 'Move tokens on a map',
  // Makes one command of two that follow each other: if 0 to 2 still waits and 2 to 5 comes, 0 to
  // 5 remains under the earlier id. Undefined means that they stay apart.
  joined(waiting, command) {
    const { mapId, grid, moves } = command
    const stepOf = (tokenId: string) => (step: { tokenId: string }) => step.tokenId === tokenId
    // The latest waiting command that touches one of these tokens decides. Looking past it for a
    // better match would change the order of steps.
    const earlier = waiting.findLast(
      (each) => each.mapId === mapId && moves.some(({ tokenId }) => each.moves.some(stepOf(tokenId))),
    )
    // This covers the case of no earlier command, too: its length is undefined and never equals
    // that of the moves.
    if (earlier?.grid !== grid || earlier?.moves.length !== moves.length) return undefined
    // A step whose token is missing in the earlier command, or starts elsewhere than that one
    // ended, drops out. The lengths then differ, and nothing is joined.
    const whole = moves.flatMap(({ tokenId, before, after }) => {
      const first = earlier.moves.find(stepOf(tokenId))
      return first && isAt(first.after, before) ? { tokenId, before: first.before, after } : []
    })
    // Each step went around the walls, or was meant to pass them. Straight from the first place to the last, one may stand.
    return whole.length === moves.length ? { ...command, id: earlier.id, moves: whole, ignoreWalls: true } : undefined
  },
  run(context, { mapId, grid: seen, moves, ignoreWalls }) {
    const { before, actor, options, now, arrivedAt } = context
    const map = openMap(context, mapId)
    const grid = map.grid ?? refuse('Configure a combat grid before moving tokens.')
    must(seen === undefined || isGridSeen(seen, grid), 'The combat grid changed. Refresh before moving tokens.')
    must(!ignoreWalls || actor.role === 'dm', 'Only the DM can override configured map barriers.')
    eachOnce(moves)
    const { walls } = mapTabletopSettings(map)
    const isSeen = sightOn(context, map)
    const moved = new Map<string, MapToken>()
    for (const { tokenId, before: from, after: to } of moves) {
      const token = findById(map.tokens ?? [], tokenId)
      must(token && canPlayerMoveToken(before, map, token, actor), 'You cannot move one of these tokens.')
      // A whole group that the DM moves isn't held up by one of them who took a step.
      must(actor.role === 'dm' || isAt(token, from), 'A selected token moved or changed. Refresh before moving it.')
      // What waited for a connection brings nobody back who went on meanwhile.
      if (now < arrivedAt && !isAt(token, from)) continue
      // From here on the destination is checked: the place itself, sight, walls on the straight
      // line between both points, and whose turn it is.
      const next = moveTokenTo(token, to)
      assertMayStand(map, grid, next)
      const [start, end] = [tokenImagePoint(grid, token), tokenImagePoint(grid, next)]
      must(isSeen(end), 'Choose a visible destination.')
      must(
        ignoreWalls || !crossesWall(start, end, walls, 'blocksMovement'),
        'A configured map barrier blocks this move; the DM can override it.',
      )
      assertPlayersTurn(before, map, [next], actor, options)
      moved.set(tokenId, next)
    }
    // Every step may have been passed over as outdated. Then there is nothing to write and nothing
    // to tell.
    if (moved.size === 0) return nothingChanged
    carryCrews(context, { map, grid, moved })
    // Tokens that didn't move stay the same objects. The crew is found here as well, since
    // carryCrews put it into the same collection.
    draftMap(context, mapId).tokens = map.tokens?.map((token) => moved.get(token.id) ?? token)
    // Given no purse, this event is for the DM only.
    return writeMapEvent(context, map, 'Combat map tokens moved')
  },
})

/** Whoever is aboard a ship goes where it goes. */
export function carryCrews(
  { before }: CommandContext,
  { map, grid, moved }: { map: MapRecord; grid: MapGrid; moved: Map<string, MapToken> },
): void {
  // Adds the crew's new places to `moved` and returns nothing. A ship that isn't in there carries
  // nobody.
  const { tokens = [] } = map
  const { aboard } = readFleet(before.journal.fleet)
  for (const ship of tokens) {
    const sailed = ship.kind === 'ship' ? moved.get(ship.id) : undefined
    if (!sailed) continue
    // The ship's boxes before and after give the distance, which is then applied to each token of
    // the crew.
    const [from, to] = [tokenBox(ship), tokenBox(sailed)]
    const crew = new Set(aboard.flatMap(({ purseId, propertyId }) => (propertyId === ship.entityId ? purseId : [])))
    for (const token of tokens) {
      if (token.kind !== 'character' || token.entityId === undefined || !crew.has(token.entityId)) continue
      // An offset of zero is left out altogether, so a carried token looks like one that was never
      // off its square.
      const { offsetX, offsetY, ...square } = shiftToken(token, to.left - from.left, to.top - from.top)
      const carried = moveTokenTo(token, { ...square, ...(offsetX && { offsetX }), ...(offsetY && { offsetY }) })
      // A crew member may be among the moves, but only with the very place to which the ship
      // brings them. With the ship going from 5 to 4, somebody at 6 may be sent to 5 and nowhere
      // else.
      const own = moved.get(token.id)
      must(!own || isAt(own, carried), 'An aboard character must retain its relative ship position.')
      must(tokenInsideGrid(grid, carried), 'Moving this ship would place an aboard character outside the grid.')
      moved.set(token.id, carried)
    }
  }
}

/** The DM turns grid mode on, with every token on a square, or takes that back. */
export const mapGridSnap = defineCommand({
  kind: 'map-grid-snap',
  onlyDm,
  countsAtOnce: true,
  schema: z.strictObject({
    mapId: id,
    grid: z.string().max(1000),
    before: tabletopSettingsSchema.nullable(),
    snap: z.boolean(),
    moves: z.array(move).max(200),
  }),
  describe: () => 'Line tokens up with the grid',
  run(context, { mapId, grid: seen, before, snap, moves }) {
    const map = openMap(context, mapId)
    const grid = map.grid ?? refuse('Configure a combat grid before turning on grid mode.')
    // The exact grid is required here, even from fields that a mover's check lets differ, such as
    // how diagonals count.
    must(seen === canonicalJson(grid), 'The combat grid changed. Refresh before turning on grid mode.')
    must(sameSettings(map.tabletop, before), 'Map configuration changed. Refresh before changing grid mode.')
    eachOnce(moves)
    const moved = new Map<string, MapToken>()
    for (const { tokenId, before: from, after: to } of moves) {
      const token = findById(map.tokens ?? [], tokenId)
      must(token && isAt(token, from), 'A token moved or changed. Refresh before changing grid mode.')
      const next = moveTokenTo(token, to)
      must(tokenInsideGrid(grid, next), 'Keep tokens inside the combat grid.')
      // Only turning the mode on needs whole squares. Turning it off may put tokens back beside
      // them, which is how the change is undone.
      must(!snap || tokenOffsetsCanonical(next), 'Grid mode needs every moved token on a square.')
      moved.set(tokenId, next)
    }
    if (moved.size > 0) draftMap(context, mapId).tokens = map.tokens?.map((token) => moved.get(token.id) ?? token)
    // All settings but `snap` are taken over from the map as it was. The tokens written above
    // stay, because this sets another field of the same draft map.
    storeSettings(context, map, { ...mapTabletopSettings(map), snap })
    writeMapEvent(context, map, snap ? 'Grid mode turned on; tokens snapped' : 'Grid mode change undone')
  },
})
