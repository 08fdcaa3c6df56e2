import { clamp } from '../../base/clamp.ts'
import type { MapGrid } from '../../records/world/map-grid.ts'
import type { MapPoint } from '../../records/world/map-point.ts'
import type { MapScale } from '../../records/world/map-scale.ts'

// Every device and the server must reach the same answer from the same numbers. Browsers round `Math.hypot` differently.

/** A place on the grid in squares, from its top left corner. */
export interface GridPoint {
  x: number
  y: number
}

/** How far two points may lie apart and still be one, as a share of the image. */
export const slack = 1e-9

export type Diagonal = MapGrid['diagonal']

type GridFrame = Pick<MapGrid, 'columns' | 'rows' | 'x' | 'y' | 'width' | 'height'>
type MeasuredGrid = GridFrame & Pick<MapGrid, 'feetPerTile'> & { diagonal?: Diagonal | undefined }

export function imageToGrid(grid: GridFrame, point: MapPoint): GridPoint {
  return {
    x: ((point.x - grid.x) / grid.width) * grid.columns,
    y: ((point.y - grid.y) / grid.height) * grid.rows,
  }
}

export function gridToImage(grid: GridFrame, point: GridPoint): MapPoint {
  return {
    x: grid.x + (point.x / grid.columns) * grid.width,
    y: grid.y + (point.y / grid.rows) * grid.height,
  }
}

interface GridStep {
  /** What the step costs, in squares. */
  tiles: number
  /** Diagonal squares walked so far: where diagonals alternate, every second one costs double. */
  carry: number
}

export function gridStepCost(dx: number, dy: number, rule: Diagonal, carry = 0): GridStep {
  const [along, across] = [Math.abs(dx), Math.abs(dy)]
  switch (rule) {
    case 'equal':
      return { tiles: Math.max(along, across), carry }
    case 'orthogonal':
      return { tiles: along + across, carry }
    case 'euclidean':
      return { tiles: distance(along, across), carry }
    default: {
      const diagonals = Math.min(along, across)
      const doubled = (count: number) => Math.floor(count / 2 + slack)
      const extra = doubled(carry + diagonals) - doubled(carry)
      return { tiles: Math.max(along, across) + extra, carry: carry + diagonals }
    }
  }
}

/** The length of a way in feet. */
export function pathFeet(
  grid: MeasuredGrid,
  points: readonly MapPoint[],
  rule: Diagonal = grid.diagonal ?? 'euclidean',
): number {
  let [tiles, carry] = [0, 0]
  for (const [index, to] of points.entries()) {
    const from = points[index - 1]
    if (!from) continue
    const dx = ((to.x - from.x) * grid.columns) / grid.width
    const dy = ((to.y - from.y) * grid.rows) / grid.height
    const step = gridStepCost(dx, dy, rule, carry)
    tiles += step.tiles
    carry = step.carry
  }
  return tiles * grid.feetPerTile
}

export function feetBetweenPoints(grid: MeasuredGrid, a: MapPoint, b: MapPoint, rule?: Diagonal): number {
  return pathFeet(grid, [a, b], rule)
}

const pixelsPerSquare = 40
const mostSquares = 200

/** The grid proposed for a new picture: 5-foot squares where its scale tells, else one for every 40 pixels. */
export function defaultGridForImage(size: { width: number; height: number }, scale?: MapScale): MapGrid {
  const aspect = size.width / Math.max(1, size.height)
  const acrossByScale = scale?.unit === 'ft' ? feetAcross(scale) / 5 : 0
  const isUsable = acrossByScale >= 4 && acrossByScale <= mostSquares
  const wanted = Math.round(isUsable ? acrossByScale : size.width / pixelsPerSquare)
  const columns = clamp(wanted, 4, mostSquares)
  const rows = clamp(Math.floor(columns / aspect + 1e-6), 1, mostSquares)
  const height = Math.min(1, (rows / columns) * aspect)
  return { columns, rows, feetPerTile: 5, diagonal: 'equal', x: 0, y: 0, width: 1, height }
}

function feetAcross({ a, b, aspect, distance: feet }: MapScale): number {
  const bar = distance((b.x - a.x) * aspect, b.y - a.y) / aspect
  return feet / Math.max(1e-6, bar)
}

export function distance(dx: number, dy: number): number {
  return Math.sqrt(dx * dx + dy * dy)
}

/** On which side of the line from a to b the point c lies: the sign tells, and 0 means on it. */
export function sideOf(a: MapPoint, b: MapPoint, c: MapPoint): number {
  return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x)
}

export function pointOnSegment(p: MapPoint, a: MapPoint, b: MapPoint): boolean {
  return (
    Math.abs(sideOf(p, a, b)) <= slack &&
    p.x >= Math.min(a.x, b.x) - slack &&
    p.x <= Math.max(a.x, b.x) + slack &&
    p.y >= Math.min(a.y, b.y) - slack &&
    p.y <= Math.max(a.y, b.y) + slack
  )
}

/** Whether two segments cross; touching counts. */
export function segmentsTouch(a: MapPoint, b: MapPoint, c: MapPoint, d: MapPoint): boolean {
  const crosses = isBetween(sideOf(a, b, c), sideOf(a, b, d)) && isBetween(sideOf(c, d, a), sideOf(c, d, b))
  return (
    crosses || pointOnSegment(a, c, d) || pointOnSegment(b, c, d) || pointOnSegment(c, a, b) || pointOnSegment(d, a, b)
  )
}

/** Whether a line separates two points whose sides these are. */
function isBetween(one: number, other: number): boolean {
  return (one > slack && other < -slack) || (one < -slack && other > slack)
}

/** Even-odd; a point on an edge is inside. */
export function pointInPolygon(p: MapPoint, points: readonly MapPoint[]): boolean {
  let isInside = false
  let from = points.at(-1)
  for (const to of points) {
    if (!from) break
    if (pointOnSegment(p, from, to)) return true
    if (from.y > p.y !== to.y > p.y && p.x < from.x + ((p.y - from.y) / (to.y - from.y)) * (to.x - from.x))
      isInside = !isInside
    from = to
  }
  return isInside
}

/** How far a point lies from the nearest point of a segment, in image fractions. */
export function segmentDistance(p: MapPoint, a: MapPoint, b: MapPoint): number {
  const [dx, dy] = [b.x - a.x, b.y - a.y]
  const length = dx * dx + dy * dy
  const along = length === 0 ? 0 : clamp(((p.x - a.x) * dx + (p.y - a.y) * dy) / length, 0, 1)
  return distance(p.x - a.x - along * dx, p.y - a.y - along * dy)
}
