/*
 * Works out a copy of a token at its new size and finds it a place on the grid. Below one square
 * it goes by the old middle; otherwise up to four spots around the old box are tried, and the
 * first whose middle no sight-blocking wall parts from the old one wins.
 */
import { clamp } from '../../base/clamp.ts'
import type { MapGrid } from '../../records/world/map-grid.ts'
import type { MapToken } from '../../records/world/map-token.ts'
import type { MapWall } from '../../records/world/tabletop-settings.ts'
import { tokenFootprint } from '../../records/world/token-size.ts'
import { crossesWall } from './sight.ts'
import { tokenBox, tokenCentre, tokenImagePoint } from './tokens.ts'

/**
 * A token that takes another number of squares, on or about where it stood. Its middle stays on this side of the walls, if it
 * can: from there its player sees.
 */
export function resizeToken(
  token: MapToken,
  { sizeClass, footprint }: Pick<MapToken, 'sizeClass' | 'footprint'>,
  grid: MapGrid,
  walls: readonly MapWall[],
): MapToken {
  const { columns, rows } = grid
  const { sizeClass: _, footprint: _f, anchor: _a, offsetX: _x, offsetY: _y, ...rest } = token
  const resized = { ...rest, ...(sizeClass && { sizeClass }), ...(footprint !== undefined && { footprint }) }
  const squares = tokenFootprint(resized)
  if (squares < 1) {
    const { x, y } = tokenCentre(token)
    const square = { column: clamp(Math.floor(x), 0, columns - 1), row: clamp(Math.floor(y), 0, rows - 1) }
    return { ...resized, ...square, offsetX: -0.25, offsetY: -0.25 }
  }
  const { left, top } = tokenBox(token)
  // The 1e-9 keeps a start of 3.999999999999 on square 4. A token wider than the map begins at 0.
  const along = (start: number, count: number) => clamp(Math.floor(start + 1e-9), 0, Math.max(0, count - squares))
  const isSized = squares > 1 || sizeClass !== undefined || footprint !== undefined
  const placed = (back: number, up: number): MapToken => ({
    ...resized,
    ...(isSized && { anchor: 'corner' }),
    column: along(left - back, columns),
    row: along(top - up, rows),
  })
  const from = tokenImagePoint(grid, token)
  const other = squares - 1
  // From 1 square to 2 at column 4, row 4, this tries 4,4, then 3,4, then 4,3, then 3,3. When the
  // old middle itself touches such a wall, every way fails and the first is taken.
  const ways = [placed(0, 0), placed(other, 0), placed(0, other), placed(other, other)] as const
  return ways.find((way) => !crossesWall(from, tokenImagePoint(grid, way), walls)) ?? ways[0]
}
