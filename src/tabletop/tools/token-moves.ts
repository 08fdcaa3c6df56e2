import { canonicalJson } from '#model/base/canonical-json.ts'
import { findById } from '#model/base/index-of-id.ts'
import { must } from '#model/base/refusal.ts'
import { sameParts } from '#model/base/same-parts.ts'
import { countOf } from '#model/base/text.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import type { MapToken } from '#model/records/world/map-token.ts'
import type { SquarePosition } from '#model/records/world/square-position.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { tokenInsideGrid } from '#model/records/world/token-inside-grid.ts'
import { tokenFootprint } from '#model/records/world/token-size.ts'
import type { GridPoint } from '#model/rules/maps/geometry.ts'
import { mapMovementMode } from '#model/rules/maps/movement.ts'
import { crossesWall } from '#model/rules/maps/sight.ts'
import { moveTokenTo, squarePosition } from '#model/rules/maps/token-squares.ts'
import {
  freeTokenPosition,
  shiftToken,
  snappedTokenPosition,
  tokenBox,
  tokenImagePoint,
  tokenOffsetsCanonical,
} from '#model/rules/maps/tokens.ts'
import { randomId } from '#contract/cryptography.ts'
import { reportCommand, tellOutcome } from '#ledger/run.ts'
import type { ToolDesk } from './scene-tool.ts'

export interface TokenMove {
  readonly tokenId: string
  readonly before: SquarePosition
  readonly after: SquarePosition
}

export const noMoves: readonly TokenMove[] = []

/** Where a token comes to stand for this place: on a map that keeps to its squares, a free one becomes the nearest. */
function onGrid(map: MapRecord, token: MapToken, wanted: SquarePosition): SquarePosition {
  const { grid } = map
  if (!grid || !mapTabletopSettings(map).snap) return wanted
  const moved = moveTokenTo(token, wanted)
  const at = tokenOffsetsCanonical(moved)
    ? wanted
    : (snappedTokenPosition(grid, moved, tokenImagePoint(grid, moved)) ?? wanted)
  // Only a tiny token has a place beside the middle.
  return tokenFootprint(token) < 1 ? squarePosition(at) : { column: at.column, row: at.row }
}

/** Where tokens would stand, if the one that is held were let go at this point; nothing outside the grid. */
export function draggedMoves(
  map: MapRecord,
  held: { token: MapToken; ids: readonly string[]; grab: GridPoint },
  point: MapPoint,
): readonly TokenMove[] {
  const { grid, tokens = [] } = map
  const { snap } = mapTabletopSettings(map)
  const to = grid && (snap ? snappedTokenPosition : freeTokenPosition)(grid, held.token, point, held.grab)
  if (!grid || !to) return []
  const [from, target] = [tokenBox(held.token), tokenBox(moveTokenTo(held.token, to))]
  return tokens
    .filter(({ id }) => held.ids.includes(id))
    .map((token) => {
      const wanted = token.id === held.token.id ? to : shiftToken(token, target.left - from.left, target.top - from.top)
      return { tokenId: token.id, before: squarePosition(token), after: onGrid(map, token, wanted) }
    })
}

/** The selected tokens, so many squares further. */
export function steppedMoves(map: MapRecord, ids: readonly string[], dx: number, dy: number): TokenMove[] {
  const { tokens = [] } = map
  return tokens
    .filter(({ id }) => ids.includes(id))
    .map((token) => {
      const before = squarePosition(token)
      const wanted = { ...before, column: token.column + dx, row: token.row + dy }
      return { tokenId: token.id, before, after: onGrid(map, token, wanted) }
    })
}

const mostMoves = 100

interface MoveOptions {
  /** The grid as the mover saw it. */
  seen?: string
  /** The way back is offered. */
  hasUndo?: boolean
  /** The DM goes through walls this once. */
  isForced?: boolean
}

/** Whether the DM's moves lead through a wall, which holds them up until they are forced. */
export function passesWall({ map, seat }: ToolDesk, moves: readonly TokenMove[]): boolean {
  const { grid, tokens = [] } = map
  if (!grid || seat.role !== 'dm') return false
  const { walls } = mapTabletopSettings(map)
  return moves.some(({ tokenId, after }) => {
    const token = findById(tokens, tokenId)
    if (!token) return false
    return crossesWall(
      tokenImagePoint(grid, token),
      tokenImagePoint(grid, moveTokenTo(token, after)),
      walls,
      'blocksMovement',
    )
  })
}

/** Moves that were sent while others were on their way. */
export const underWay = new WeakSet<readonly TokenMove[]>()

/** Moves tokens. Until that is done, and after a refusal, they are shown where they would go. */
export function sendMoves(desk: ToolDesk, wanted: readonly TokenMove[], options: MoveOptions = {}): void {
  const { seen, hasUndo, isForced = false } = options
  const { map, seat, isBusy, isClosed, act } = desk
  const { moves, ignoresWalls } = desk.moving
  const { id: mapId, grid, tokens = [] } = map
  if (!grid || wanted.length === 0 || isClosed) return
  // Brought back to where they stood, they ask for nothing.
  if (wanted.every(({ before, after }) => sameParts(before, after))) return moves.write(noMoves)
  const isInside = wanted.every(({ tokenId, after }) => {
    const token = findById(tokens, tokenId)
    return !token || tokenInsideGrid(grid, moveTokenTo(token, after))
  })
  const isAsked = seat.role !== 'dm' && mapMovementMode(map) === 'approval'
  const isPossible = isInside && wanted.length <= mostMoves
  if (isPossible && isAsked) {
    moves.write(noMoves)
    for (const move of wanted) askForMove(mapId, seen ?? canonicalJson(grid), move)
    return
  }
  moves.write(isPossible ? wanted : noMoves)
  const command = {
    kind: 'map-token-move' as const,
    mapId,
    grid: seen ?? canonicalJson(grid),
    moves: [...wanted],
    ignoreWalls: isForced || ignoresWalls,
  }
  // The next one may be in hand by then.
  const drop = () => moves.read() === wanted && moves.write(noMoves)
  if (isBusy && isPossible) {
    underWay.add(wanted)
    void reportCommand(command, { fallback: 'The token could not be moved.' }).then(drop)
    return
  }
  act(
    () => {
      must(isInside, 'Keep every selected token inside the grid.')
      must(wanted.length <= mostMoves, `Move at most ${mostMoves} tokens at once.`)
      return command
    },
    (outcome) => {
      drop()
      if (!hasUndo) return
      const back = wanted.map(({ tokenId, before, after }) => ({ tokenId, before: after, after: before }))
      tellOutcome(outcome, `Moved ${countOf(wanted.length, 'token')} on ${map.name}`, {
        undo: () => void reportCommand({ ...command, moves: back, ignoreWalls: true }, {}),
      })
    },
    // `MapAnnouncer` says where they stand.
    '',
  )
}

/** Each move is a request of its own: the DM may allow one and not the other. */
function askForMove(mapId: string, grid: string, { tokenId, before, after }: TokenMove): void {
  void reportCommand(
    { kind: 'map-move-request', requestId: randomId(), mapId, grid, tokenId, before, after },
    { text: 'Move sent to the DM', fallback: 'The move could not be sent to the DM.' },
  )
}
