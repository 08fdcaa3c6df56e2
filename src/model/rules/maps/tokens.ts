import { clamp } from '../../base/clamp.ts'
import { sameCanonical } from '../../base/canonical-json.ts'
import type { MapGrid } from '../../records/world/map-grid.ts'
import type { MapPoint } from '../../records/world/map-point.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import type { MapToken } from '../../records/world/map-token.ts'
import type { SquarePosition } from '../../records/world/square-position.ts'
import { mapTabletopSettings } from '../../records/world/tabletop-settings.ts'
import { tokenInsideGrid } from '../../records/world/token-inside-grid.ts'
import { tokenFootprint, type TokenSizeClass } from '../../records/world/token-size.ts'
import { type GridPoint, gridToImage, imageToGrid } from './geometry.ts'

/** What says where a token stands and how much room it takes. */
type PlacedToken = Pick<MapToken, 'column' | 'row'> &
  Partial<Pick<MapToken, 'offsetX' | 'offsetY' | 'anchor' | 'footprint' | 'sizeClass'>>

/** The square that a token covers, in grid coordinates. */
export interface TokenBox {
  left: number
  top: number
  size: number
}

export const tokenSizeLabels: Readonly<Record<TokenSizeClass, string>> = {
  tiny: 'Tiny',
  small: 'Small',
  medium: 'Medium',
  large: 'Large',
  huge: 'Huge',
  gargantuan: 'Gargantuan',
}

/** To the millionth of a square, so that a token that is moved there and back stands where it stood. */
export function millionths(value: number): number {
  return Math.round(value * 1e6) / 1e6 + 0
}

const isByCorner = (token: PlacedToken) => token.anchor === 'corner' && tokenFootprint(token) >= 1

/** Four tiny tokens share a square: each has a quarter of it, half a square wide. */
const boxSize = (token: PlacedToken) => (tokenFootprint(token) < 1 ? 0.5 : tokenFootprint(token))

export function tokenCentre(token: PlacedToken): GridPoint {
  const { column, row, offsetX = 0, offsetY = 0 } = token
  const toMiddle = isByCorner(token) ? tokenFootprint(token) / 2 : 0.5
  return { x: column + toMiddle + offsetX, y: row + toMiddle + offsetY }
}

export function tokenImagePoint(grid: MapGrid, token: PlacedToken): MapPoint {
  return gridToImage(grid, tokenCentre(token))
}

export function tokenBox(token: PlacedToken): TokenBox {
  const centre = tokenCentre(token)
  const size = boxSize(token)
  return { left: millionths(centre.x - size / 2), top: millionths(centre.y - size / 2), size }
}

/** Whether it stands as grid mode demands: on whole squares, a tiny one on a quarter. */
export function tokenOffsetsCanonical(token: PlacedToken): boolean {
  const { offsetX = 0, offsetY = 0 } = token
  const expected = tokenFootprint(token) < 1 ? 0.25 : 0
  return Math.abs(offsetX) === expected && Math.abs(offsetY) === expected
}

/** Where a token has to stand for its box to begin there. */
function positionFromBox(token: PlacedToken, left: number, top: number): Required<SquarePosition> {
  if (isByCorner(token)) {
    const [column, row] = [Math.round(left), Math.round(top)]
    return { column, row, offsetX: millionths(left - column), offsetY: millionths(top - row) }
  }
  const half = boxSize(token) / 2
  const [column, row] = [Math.floor(left + half), Math.floor(top + half)]
  return {
    column,
    row,
    offsetX: millionths(left + half - column - 0.5),
    offsetY: millionths(top + half - row - 0.5),
  }
}

export function shiftToken(token: PlacedToken, dx: number, dy: number): Required<SquarePosition> {
  const { left, top } = tokenBox(token)
  return positionFromBox(token, left + dx, top + dy)
}

/** Where the pointer holds a token, in squares from its box's corner. */
type Grab = GridPoint

const inTheMiddle: Grab = { x: 0.5, y: 0.5 }

function pointInGrid(grid: MapGrid, point: MapPoint): GridPoint | undefined {
  const at = imageToGrid(grid, point)
  return at.x < 0 || at.y < 0 || at.x >= grid.columns || at.y >= grid.rows ? undefined : at
}

/** Where a token comes to stand that is let go at this point; nothing outside the grid. */
export function freeTokenPosition(
  grid: MapGrid,
  token: PlacedToken,
  point: MapPoint,
  grab: Grab = inTheMiddle,
): Required<SquarePosition> | undefined {
  const at = pointInGrid(grid, point)
  if (!at) return undefined
  const room = Math.min(boxSize(token), grid.columns, grid.rows)
  const left = clamp(at.x - grab.x, 0, grid.columns - room)
  const top = clamp(at.y - grab.y, 0, grid.rows - room)
  return positionFromBox({ ...token, column: 0, row: 0, offsetX: 0, offsetY: 0 }, left, top)
}

/** The same on whole squares; a tiny token takes the quarter under the pointer. */
export function snappedTokenPosition(
  grid: MapGrid,
  token: PlacedToken,
  point: MapPoint,
  grab: Grab = inTheMiddle,
): SquarePosition | undefined {
  const at = pointInGrid(grid, point)
  if (!at) return undefined
  const size = tokenFootprint(token)
  if (size < 1) return quarterAt(at)
  const held = Math.min(size, grid.columns, grid.rows) - 1
  const along = (value: number, grabbed: number, squares: number) =>
    clamp(Math.floor(value) - clamp(Math.floor(grabbed), 0, held), 0, Math.max(0, squares - size))
  return { column: along(at.x, grab.x, grid.columns), row: along(at.y, grab.y, grid.rows) }
}

function quarterAt({ x, y }: GridPoint): Required<SquarePosition> {
  const [column, row] = [Math.floor(x), Math.floor(y)]
  return { column, row, offsetX: x - column < 0.5 ? -0.25 : 0.25, offsetY: y - row < 0.5 ? -0.25 : 0.25 }
}

/** The squares that a token stands on most, as grid mode wants it. */
export function tokenSquare(grid: MapGrid, token: PlacedToken): SquarePosition {
  if (tokenFootprint(token) < 1) {
    const { x, y } = tokenCentre(token)
    const inside = { x: clamp(x, 0, grid.columns - 0.25), y: clamp(y, 0, grid.rows - 0.25) }
    return quarterAt(inside)
  }
  const { left, top, size } = tokenBox(token)
  const squares = Math.max(1, Math.round(size))
  return {
    column: clamp(Math.round(left), 0, Math.max(0, grid.columns - squares)),
    row: clamp(Math.round(top), 0, Math.max(0, grid.rows - squares)),
  }
}

/** A token where it stood on the picture, over which another grid lies now; with `snap` on the square that is there. */
export function tokenOnOtherGrid(token: MapToken, from: MapGrid, to: MapGrid, snap: boolean): MapToken {
  const at = imageToGrid(to, tokenImagePoint(from, token))
  const half = boxSize(token) / 2
  const left = clamp(at.x - half, 0, Math.max(0, to.columns - 2 * half))
  const top = clamp(at.y - half, 0, Math.max(0, to.rows - 2 * half))
  const place = positionFromBox(token, left, top)
  if (!snap) return seatedAt(token, place)
  const isTiny = tokenFootprint(token) < 1
  return seatedAt(
    token,
    isTiny ? quarterAt({ x: left + half, y: top + half }) : { column: place.column, row: place.row },
  )
}

function seatedAt(token: MapToken, { offsetX, offsetY, ...square }: SquarePosition): MapToken {
  const { offsetX: _, offsetY: __, ...rest } = token
  return { ...rest, ...square, ...(offsetX && { offsetX }), ...(offsetY && { offsetY }) }
}

const nudge = 1e-9

/** Every square that somebody stands on, as "column,row". */
export function occupiedSquares(tokens: readonly PlacedToken[]): Set<string> {
  const taken = new Set<string>()
  for (const token of tokens) {
    const { left, top, size } = tokenBox(token)
    const [column, row] = [Math.floor(left + nudge), Math.floor(top + nudge)]
    const squares = Math.max(1, Math.ceil(size - nudge))
    for (let across = 0; across < squares; across += 1)
      for (let down = 0; down < squares; down += 1) taken.add(`${column + across},${row + down}`)
  }
  return taken
}

/** The first free block of squares that will do, by rows from the top. */
export function firstFreeSquare(
  grid: Pick<MapGrid, 'columns' | 'rows'>,
  occupied: ReadonlySet<string>,
  size = 1,
  willDo: (square: { column: number; row: number }) => boolean = () => true,
): { column: number; row: number } | undefined {
  const squares = Math.max(1, Math.ceil(size))
  const isFree = (column: number, row: number) => {
    for (let across = 0; across < squares; across += 1)
      for (let down = 0; down < squares; down += 1) if (occupied.has(`${column + across},${row + down}`)) return false
    return true
  }
  for (let row = 0; row + squares <= grid.rows; row += 1)
    for (let column = 0; column + squares <= grid.columns; column += 1)
      if (isFree(column, row) && willDo({ column, row })) return { column, row }
  return undefined
}

/** What a new token of a size class begins with. */
export function tokenSizePreset(
  sizeClass?: TokenSizeClass,
): Pick<MapToken, 'sizeClass' | 'anchor' | 'offsetX' | 'offsetY'> {
  if (!sizeClass || sizeClass === 'medium') return {}
  return sizeClass === 'tiny' ? { sizeClass, offsetX: -0.25, offsetY: -0.25 } : { sizeClass, anchor: 'corner' }
}

/** The squares of a token, as people read them: "col 3–4, row 7–8". */
export function tokenSquareLabel(token: PlacedToken): string {
  const { left, top, size } = tokenBox(token)
  const squares = Math.max(1, Math.round(size))
  const range = (start: number) => {
    const first = Math.floor(start + nudge) + 1
    return squares === 1 ? `${first}` : `${first}–${first + squares - 1}`
  }
  return `col ${range(left)}, row ${range(top)}`
}

interface AlignedGrid {
  grid: MapGrid
  tokens: MapToken[]
}

/** Moves the grid under the tokens, so that they stand on squares and yet where they were. Nothing if none fits. */
export function alignGridUnderTokens(grid: MapGrid, tokens: readonly MapToken[]): AlignedGrid | undefined {
  const boxes = tokens.filter((token) => tokenFootprint(token) >= 1).map(tokenBox)
  if (boxes.length === 0) return undefined
  const across = shiftedSpan(grid.x, grid.width, grid.columns, meanOffset(boxes.map(({ left }) => left)))
  const down = shiftedSpan(grid.y, grid.height, grid.rows, meanOffset(boxes.map(({ top }) => top)))
  if (!across || !down) return undefined
  const aligned: MapGrid = {
    ...grid,
    x: across.start,
    width: across.length,
    columns: across.count,
    y: down.start,
    height: down.length,
    rows: down.count,
  }
  const seated = tokens.map((token) => reseat(token, across.shift, down.shift))
  return seated.every((token) => tokenInsideGrid(aligned, token)) ? { grid: aligned, tokens: seated } : undefined
}

function reseat(token: MapToken, dx: number, dy: number): MapToken {
  const { left, top } = tokenBox(token)
  return seatedAt(token, positionFromBox(token, nearWhole(left - dx), nearWhole(top - dy)))
}

function nearWhole(value: number): number {
  const whole = Math.round(value)
  return Math.abs(value - whole) <= 1e-6 ? whole : value
}

/** The mean of what the tokens stand beside the lines. 0.9 and 0.1 lie around 0, not 0.5: it is taken on a circle. */
function meanOffset(starts: readonly number[]): number {
  const angles = starts.map((start) => (start - Math.floor(start)) * 2 * Math.PI)
  const sum = (part: (angle: number) => number) => angles.reduce((total, angle) => total + part(angle), 0)
  const mean = Math.atan2(sum(Math.sin), sum(Math.cos)) / (2 * Math.PI)
  if (mean > 0.5) return mean - 1
  return mean <= -0.5 ? mean + 1 : mean
}

/** The grid's lines along one edge, moved by this share of a square, with one square less where the image ends. */
function shiftedSpan(start: number, length: number, count: number, offset: number) {
  const square = length / count
  for (const shift of [offset, offset - 1, offset + 1])
    for (const squares of [count, count - 1]) {
      const from = start + shift * square
      const span = squares * square
      if (squares < 1 || from < -nudge || from + span > 1 + nudge) continue
      const begin = Math.max(0, from)
      return { start: begin, length: Math.min(span, 1 - begin), count: squares, shift }
    }
  return undefined
}

/** A map with the outcome of turning on grid mode; nothing if somebody changed it meanwhile. */
export function rebaseGridSnap(map: MapRecord, base: MapRecord, result: MapRecord): MapRecord | undefined {
  const part = ({ grid, tokens = [], tabletop }: MapRecord) => ({
    grid,
    tokens,
    snap: mapTabletopSettings({ tabletop }).snap,
  })
  if (!sameCanonical(part(map), part(base))) return undefined
  const { grid, tokens } = result
  return {
    ...map,
    ...(grid && { grid }),
    ...(tokens && { tokens }),
    tabletop: { ...mapTabletopSettings(map), snap: mapTabletopSettings(result).snap },
  }
}
