/*
 * Compares where tokens are, and refuses places where a token may not stand on its map.
 */
import { must } from '../../base/refusal.ts'
import type { MapGrid } from '../../records/world/map-grid.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import type { MapToken } from '../../records/world/map-token.ts'
import type { SquarePosition } from '../../records/world/square-position.ts'
import { mapTabletopSettings } from '../../records/world/tabletop-settings.ts'
import { tokenInsideGrid } from '../../records/world/token-inside-grid.ts'
import { tokenOffsetsCanonical } from '../../rules/maps/tokens.ts'

/**
 * A missing offset counts as 0 on both sides: column 2, row 3 equals the same square with offsets
 * of 0, but not with an `offsetX` of 0.25. Offsets are compared exactly, without tolerance.
 */
export function isAt(token: SquarePosition, { column, row, offsetX = 0, offsetY = 0 }: SquarePosition): boolean {
  const { offsetX: dx = 0, offsetY: dy = 0 } = token
  return token.column === column && token.row === row && dx === offsetX && dy === offsetY
}

/** Refuses a place that the grid doesn't have, or that isn't on a square in grid mode. */
export function assertMayStand(map: MapRecord, grid: MapGrid, token: MapToken): void {
  must(tokenInsideGrid(grid, token), 'Keep tokens inside the combat grid.')
  // With `snap` off, any offset passes that the grid check above let through.
  must(
    !mapTabletopSettings(map).snap || tokenOffsetsCanonical(token),
    'This map requires movement snapped to the grid.',
  )
}
