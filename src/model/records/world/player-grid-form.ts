import { canonicalJson } from '../../base/canonical-json.ts'
import { z } from '../../base/schema.ts'
import type { MapGrid } from './map-grid.ts'

const alternatingGrid = z.looseObject({
  columns: z.number(),
  rows: z.number(),
  diagonal: z.literal('alternating'),
})

/**
 * A value as clients of an earlier version hold it: they know no alternating diagonals, and every grid with them reads
 * as one with equal steps. What holds no such grid is returned as it is.
 */
export function playerGridForm<T>(value: T): T {
  if (!JSON.stringify(value)?.includes('"alternating"')) return value
  return JSON.parse(JSON.stringify(value), (_key, part: unknown) =>
    alternatingGrid.safeParse(part).success ? { ...(part as object), diagonal: 'equal' } : part,
  )
}

/** Whether somebody saw this very grid, told by its canonical JSON as today's or earlier clients hold it. */
export function isGridSeen(seen: string | undefined, grid: MapGrid): boolean {
  return seen === canonicalJson(grid) || seen === canonicalJson(playerGridForm(grid))
}
