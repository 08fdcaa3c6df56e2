import { clamp } from '../../base/clamp.ts'
import { remembered } from '../../base/remembered.ts'
import type { MapGrid } from '../../records/world/map-grid.ts'
import type { MapPoint } from '../../records/world/map-point.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import type { MapScale } from '../../records/world/map-scale.ts'
import { mapTabletopSettings, type TabletopSettings } from '../../records/world/tabletop-settings.ts'
import { distance, slack } from './distance.ts'

/** A place on the grid in squares, from its top left corner. */
export interface GridPoint {
  x: number
  y: number
}

type Diagonal = MapGrid['diagonal']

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
/** As many as a thumb can tell apart, where nothing says how large the squares are. */
const usualSquares = 25
/** Down a road or across a tower, where people stand beside each other. */
const fewestSquares = 4
/** Down or across. */
export const mostSquares = 200
/** In feet. */
const widestSquare = 1_000_000

export const feetPerMile = 5280
export const milesPerUnit: Readonly<Record<MapScale['unit'], number>> = {
  mi: 1,
  km: 1 / 1.609344,
  ft: 1 / feetPerMile,
}

/** Battle maps are called after their squares, such as "Crypt [30x20]". Other numbers don't have the picture's shape. */
function columnsNamed(name: string, aspect: number): number | undefined {
  const [, columns, rows] = /(?<!\d)(\d{1,3}) ?[x×] ?(\d{1,3})(?!\d)/i.exec(name) ?? []
  return Math.abs(Number(columns) / Number(rows) / aspect - 1) < 0.03 ? Number(columns) : undefined
}

/** The grid proposed for a new picture: 5-foot squares where its scale or name tells; on land, one for every 40 pixels. */
export function defaultGridForImage(
  size: { width: number; height: number },
  { scale, name = '' }: { scale?: MapScale | undefined; name?: string } = {},
): MapGrid {
  const aspect = size.width / Math.max(1, size.height)
  const acrossByScale = scale?.unit === 'ft' ? scaleAcross(scale) / 5 : 0
  const isUsable = acrossByScale >= 4 && acrossByScale <= mostSquares
  const usual =
    columnsNamed(name, aspect) ??
    clamp(usualSquares, Math.ceil(fewestSquares * aspect), Math.floor(mostSquares * aspect))
  const wanted = Math.round(isUsable ? acrossByScale : scale ? size.width / pixelsPerSquare : usual)
  const feetAcross = scale && scale.unit !== 'ft' ? scaleAcross(scale) * milesPerUnit[scale.unit] * feetPerMile : 0
  // An ocean has more squares than its picture alone would get: none is wider than a grid can say.
  const columns = clamp(Math.max(wanted, Math.ceil(feetAcross / widestSquare)), fewestSquares, mostSquares)
  const rowsOf = (count: number) => clamp(count, 1, mostSquares)
  const shareOf = (rows: number) => Math.min(1, (rows / columns) * aspect)
  if (feetAcross > 0) {
    // Routes are measured on the grid from now on: it covers all of the land, and its squares are as large as that is.
    const rows = rowsOf(Math.ceil(columns / aspect - 1e-6))
    const feetPerTile = clamp(Math.round(feetAcross / columns), 1, widestSquare)
    return { columns, rows, feetPerTile, diagonal: 'euclidean', x: 0, y: 0, width: 1, height: shareOf(rows) }
  }
  // The last row of a picture may be cut a little short.
  const rows = rowsOf(Math.floor(columns / aspect + 0.1))
  return { columns, rows, feetPerTile: 5, diagonal: 'equal', x: 0, y: 0, width: 1, height: shareOf(rows) }
}

/** Whoever moves a grid onto the squares of a picture moves its last ones over the edge: these go. */
export function gridOnPicture<Grid extends GridFrame>(grid: Grid): Grid {
  const cut = (start: number, length: number, count: number): [number, number] => {
    const square = length / count
    const left = Math.floor((1 - start) / square + 0.05)
    return start + length <= 1 || left < Math.max(1, count - 1)
      ? [length, count]
      : [Math.min(1 - start, left * square), left]
  }
  const [width, columns] = cut(grid.x, grid.width, grid.columns)
  const [height, rows] = cut(grid.y, grid.height, grid.rows)
  return { ...grid, columns, rows, width, height }
}

/**
 * How a map is played on once it has a grid. On land, lengths are told as by its scale bar: nobody counts a voyage in feet.
 * They are where squares are too small for that, and whatever the DM chose stays.
 */
export function settingsOnGrid(
  { feetPerTile }: Pick<MapGrid, 'feetPerTile'>,
  map: Pick<MapRecord, 'scale' | 'tabletop'>,
): TabletopSettings {
  const settings = mapTabletopSettings(map)
  const { unit = 'ft' } = map.scale ?? {}
  const isChosen = settings.unitLabel !== 'ft' || settings.unitsPerFoot !== 1
  const unitsPerFoot = Number((1 / (feetPerMile * milesPerUnit[unit])).toPrecision(7))
  return isChosen || feetPerTile * unitsPerFoot < 0.1 ? settings : { ...settings, unitLabel: unit, unitsPerFoot }
}

/** The picture's width in the unit of its scale. */
function scaleAcross({ a, b, aspect, distance: length }: MapScale): number {
  const bar = distance((b.x - a.x) * aspect, b.y - a.y) / aspect
  return length / Math.max(1e-6, bar)
}

/** On which side of the line from a to b the point c lies: the sign tells, and 0 means on it. */
export function sideOf(a: MapPoint, b: MapPoint, c: MapPoint): number {
  return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x)
}

function pointOnSegment(p: MapPoint, a: MapPoint, b: MapPoint): boolean {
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

/** What lies within these lines, in image fractions. */
export interface Box {
  x0: number
  y0: number
  x1: number
  y1: number
}

/** The box around some points, wider by `margin` on every side. */
export function boxAround(points: readonly MapPoint[], margin = 0): Box {
  const box = { x0: Infinity, y0: Infinity, x1: -Infinity, y1: -Infinity }
  for (const { x, y } of points) {
    box.x0 = Math.min(box.x0, x - margin)
    box.y0 = Math.min(box.y0, y - margin)
    box.x1 = Math.max(box.x1, x + margin)
    box.y1 = Math.max(box.y1, y + margin)
  }
  return box
}

/** Some points of a line in a row. Most places on a map lie far from them: the box alone tells so. */
interface Stretch extends Box {
  points: readonly MapPoint[]
}

const stretchLength = 12

const stretchesOf = remembered((points: readonly MapPoint[]): Stretch[] => {
  const stretches: Stretch[] = []
  for (let start = 0; start < Math.max(1, points.length - 1); start += stretchLength) {
    const part = points.slice(start, start + stretchLength + 1)
    stretches.push({ ...boxAround(part, slack), points: part })
  }
  return stretches
})

/** Even-odd; a point on an edge is inside. */
export function pointInPolygon(p: MapPoint, points: readonly MapPoint[]): boolean {
  const [first, last] = [points[0], points.at(-1)]
  if (!first || !last) return false
  if (pointOnSegment(p, last, first)) return true
  let isInside = passesRightOf(p, last, first)
  for (const { x0, y0, x1, y1, points: part } of stretchesOf(points)) {
    if (p.y < y0 || p.y > y1 || p.x > x1) continue
    let from = part[0] ?? first
    if (p.x < x0) {
      // All of it lies to the right: only where it begins and ends counts.
      if (from.y > p.y !== (part.at(-1) ?? from).y > p.y) isInside = !isInside
      continue
    }
    for (const to of part) {
      if (pointOnSegment(p, from, to)) return true
      if (passesRightOf(p, from, to)) isInside = !isInside
      from = to
    }
  }
  return isInside
}

function passesRightOf(p: MapPoint, a: MapPoint, b: MapPoint): boolean {
  return a.y > p.y !== b.y > p.y && p.x < a.x + ((p.y - a.y) / (b.y - a.y)) * (b.x - a.x)
}

/** Whether a point lies as near to a line of points as this. */
export function isNearLine(p: MapPoint, points: readonly MapPoint[], reach: number): boolean {
  return stretchesOf(points).some(
    ({ x0, y0, x1, y1, points: part }) =>
      p.x >= x0 - reach &&
      p.x <= x1 + reach &&
      p.y >= y0 - reach &&
      p.y <= y1 + reach &&
      part.some((to, place) => segmentDistance(p, to, part[place - 1] ?? to) <= reach),
  )
}

/** How far a point lies from the nearest point of a segment, in image fractions. */
export function segmentDistance(p: MapPoint, a: MapPoint, b: MapPoint): number {
  const [dx, dy] = [b.x - a.x, b.y - a.y]
  const length = dx * dx + dy * dy
  const along = length === 0 ? 0 : clamp(((p.x - a.x) * dx + (p.y - a.y) * dy) / length, 0, 1)
  return distance(p.x - a.x - along * dx, p.y - a.y - along * dy)
}
