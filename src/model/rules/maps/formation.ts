import { deepFreeze } from '../../base/frozen.ts'
import type { MapGrid } from '../../records/world/map-grid.ts'
import type { MapPoint } from '../../records/world/map-point.ts'
import type { MapToken } from '../../records/world/map-token.ts'
import type { SquarePosition } from '../../records/world/square-position.ts'
import type { TabletopSession } from '../../records/world/tabletop-session.ts'
import type { MapWall } from '../../records/world/tabletop-settings.ts'
import { tokenFootprint } from '../../records/world/token-size.ts'
import { type GridPoint, gridToImage, segmentDistance } from './geometry.ts'
import type { GridSquare } from './measure.ts'
import { crossesWall } from './sight.ts'
import { moveTokenTo } from './token-squares.ts'
import { occupiedSquares, tokenBox, tokenSquare } from './tokens.ts'

/** How a group stands when it is set down together. */
export type Formation = NonNullable<TabletopSession['partyFormation']>

export const defaultFormation: Formation = deepFreeze({ shape: 'cluster', spacing: 0, rotation: 0 })

export const mostSpacing = 4

/** Where a group would stand. */
export interface PlacementPlan {
  /** The tokens that have a place, as they would stand there. */
  tokens: readonly MapToken[]
  /** So many had to give way to others or to a wall. */
  displaced: number
  /** So many find no room at all. */
  unplaced: number
}

const widestCircle = 20

/** Where everybody stands in a shape, in places as wide as the largest of them. */
function formationOffsets(shape: Formation['shape'], count: number): GridPoint[] {
  const places = Array.from({ length: count }, (_, index) => index)
  if (shape === 'line') return places.map((x) => ({ x, y: 0 }))
  if (shape === 'circle' && count > 1)
    for (let radius = 1; radius <= widestCircle; radius += 1) {
      const around = places.map((index) => onCircle(radius, index / count))
      if (new Set(around.map(({ x, y }) => `${x},${y}`)).size === count) return around
    }
  const side = Math.ceil(Math.sqrt(count))
  return places.map((index) => ({ x: index % side, y: Math.floor(index / side) }))
}

/** A hair more than a half is one all the same, whatever a browser makes of the sine. */
const nearest = (value: number) => Math.round(value + 1e-9) + 0

/** The first stands at the top, the others follow clockwise. */
function onCircle(radius: number, turn: number): GridPoint {
  const angle = turn * 2 * Math.PI - Math.PI / 2
  return { x: nearest(radius * Math.cos(angle)), y: nearest(radius * Math.sin(angle)) }
}

function rotateFormationOffset({ x, y }: GridPoint, rotation: Formation['rotation']): GridPoint {
  if (rotation === 90) return { x: 0 - y, y: x }
  if (rotation === 180) return { x: 0 - x, y: 0 - y }
  return rotation === 270 ? { x: y, y: 0 - x } : { x, y }
}

const squaresAcross = (token: MapToken) => Math.max(1, Math.ceil(tokenFootprint(token) - 1e-9))

/** The token with the first of its squares here; a tiny one takes a quarter of the square. */
function seat(token: MapToken, { column, row }: GridSquare, quarter?: SquarePosition): MapToken {
  const { offsetX = -0.25, offsetY = -0.25 } = quarter ?? {}
  return moveTokenTo(token, { column, row, ...(tokenFootprint(token) < 1 && { offsetX, offsetY }) })
}

interface FormationInput {
  grid: MapGrid
  /** Whoever else stands on the map. */
  others: readonly MapToken[]
  tokens: readonly MapToken[]
  /** The square around which they stand. */
  anchor: GridSquare
  formation: Formation
  walls: readonly MapWall[]
  /** Nobody is set down where this says no. */
  isSeen?: (middle: MapPoint) => boolean
}

/** Sets a group down around a square. Whose place is taken, or lies behind a wall, gets the next one that is free. */
export function formationPlacement(input: FormationInput): PlacementPlan {
  const { grid, others, tokens, anchor, formation, walls, isSeen = () => true } = input
  const occupied = occupiedSquares(others)
  const step = (1 + Math.max(0, formation.spacing)) * Math.max(1, ...tokens.map(squaresAcross))
  const offsets = formationOffsets(formation.shape, tokens.length).map((offset) =>
    rotateFormationOffset(offset, formation.rotation),
  )
  const start = (middle: number, along: readonly number[]) => {
    const least = Math.min(...along)
    return middle - Math.round(((Math.max(...along) - least) * step) / 2) - least * step
  }
  const origin = {
    column: start(
      anchor.column,
      offsets.map(({ x }) => x),
    ),
    row: start(
      anchor.row,
      offsets.map(({ y }) => y),
    ),
  }
  const from = gridToImage(grid, { x: anchor.column + 0.5, y: anchor.row + 0.5 })
  // The nearest walls hide the most: with them first, a closed room is searched at once.
  const barriers = walls
    .filter(({ open, blocksMovement }) => !open && blocksMovement)
    .map((wall) => ({ wall, away: segmentDistance(from, wall.a, wall.b) }))
    .toSorted((a, b) => a.away - b.away)
    .map(({ wall }) => wall)

  const squaresOf = ({ column, row }: GridSquare, size: number) =>
    Array.from({ length: size * size }, (_, index) => `${column + (index % size)},${row + Math.floor(index / size)}`)
  const middleOf = (at: GridSquare, size: number) =>
    gridToImage(grid, { x: at.column + size / 2, y: at.row + size / 2 })
  const fits = (at: GridSquare, size: number): boolean =>
    at.column >= 0 &&
    at.row >= 0 &&
    at.column + size <= grid.columns &&
    at.row + size <= grid.rows &&
    !crossesWall(from, middleOf(at, size), barriers, 'blocksMovement') &&
    !squaresOf(at, size).some((square) => occupied.has(square)) &&
    isSeen(middleOf(at, size))

  /** Where one found nothing, no later one that is as large does. */
  const full = new Set<number>()
  const near = (wanted: GridSquare, size: number): GridSquare | undefined => {
    if (full.has(size)) return undefined
    for (let ring = 1; ring < Math.max(grid.columns, grid.rows); ring += 1)
      for (let dy = -ring; dy <= ring; dy += 1)
        for (let dx = -ring; dx <= ring; dx += Math.abs(dy) === ring ? 1 : 2 * ring) {
          const at = { column: wanted.column + dx, row: wanted.row + dy }
          if (fits(at, size)) return at
        }
    full.add(size)
    return undefined
  }

  const placed: MapToken[] = []
  let displaced = 0
  tokens.forEach((token, index) => {
    const size = squaresAcross(token)
    const { x, y } = offsets[index] ?? { x: 0, y: 0 }
    const wanted = { column: origin.column + x * step, row: origin.row + y * step }
    const isFree = fits(wanted, size)
    const at = isFree ? wanted : near(wanted, size)
    if (!at) return
    if (!isFree) displaced += 1
    for (const square of squaresOf(at, size)) occupied.add(square)
    placed.push(seat(token, at))
  })
  return { tokens: placed, displaced, unplaced: tokens.length - placed.length }
}

/** Sets a group down as it stands, with the first one here. */
export function sameShapePlacement(grid: MapGrid, tokens: readonly MapToken[], anchor: GridSquare): PlacementPlan {
  const cornerOf = (token: MapToken) => {
    const { left, top } = tokenBox(token)
    return tokenFootprint(token) < 1 ? { x: Math.floor(left), y: Math.floor(top) } : { x: left, y: top }
  }
  const [first] = tokens
  if (!first) return { tokens: [], displaced: 0, unplaced: 0 }
  const from = cornerOf(first)
  const moved = tokens.map((token) => {
    const { x, y } = cornerOf(token)
    const at = { column: anchor.column + Math.round(x - from.x), row: anchor.row + Math.round(y - from.y) }
    return seat(token, at, tokenSquare(grid, token))
  })
  return { tokens: moved, displaced: 0, unplaced: 0 }
}
