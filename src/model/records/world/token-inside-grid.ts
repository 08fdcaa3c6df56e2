import type { MapGrid } from './map-grid.ts'
import type { MapToken } from './map-token.ts'
import { tokenFootprint } from './token-size.ts'

type PlacedToken = Pick<MapToken, 'column' | 'row' | 'offsetX' | 'offsetY' | 'anchor' | 'footprint' | 'sizeClass'>

/** Whether a token lies inside the grid: one held by its corner with all its squares, any other with its middle. */
export function tokenInsideGrid(grid: Pick<MapGrid, 'columns' | 'rows'>, token: PlacedToken): boolean {
  const { column, row, offsetX = 0, offsetY = 0 } = token
  if (column < 0 || row < 0) return false
  const size = tokenFootprint(token)
  if (token.anchor !== 'corner' || size < 1) return column < grid.columns && row < grid.rows
  return fits(column + offsetX, size, grid.columns) && fits(row + offsetY, size, grid.rows)
}

function fits(start: number, size: number, length: number): boolean {
  const millionths = Math.round(start * 1e6)
  return millionths >= 0 && millionths + size * 1e6 <= length * 1e6
}
