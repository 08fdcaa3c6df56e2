import { clamp } from '../../base/clamp.ts'
import type { MapGrid } from '../../records/world/map-grid.ts'
import type { MapPoint } from '../../records/world/map-point.ts'
import type { MapToken } from '../../records/world/map-token.ts'
import type { SquarePosition } from '../../records/world/square-position.ts'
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
export function positionFromBox(token: PlacedToken, left: number, top: number): Required<SquarePosition> {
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

export function seatedAt(token: MapToken, { offsetX, offsetY, ...square }: SquarePosition): MapToken {
  const { offsetX: _, offsetY: __, ...rest } = token
  return { ...rest, ...square, ...(offsetX && { offsetX }), ...(offsetY && { offsetY }) }
}

/** Less than this is only how numbers are kept. */
export const nudge = 1e-9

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
  size: number,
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
