import type { MapRecord } from '../../records/world/map-record.ts'
import { type GridSquare, gridSquareAt } from '../maps/measure.ts'

/** Where ships put in at a place on a map's grid; nothing where the map doesn't show that. */
export function portSquare(
  { anchors, grid }: Pick<MapRecord, 'anchors' | 'grid'>,
  placeId: string,
): GridSquare | undefined {
  const anchor = anchors.find(({ locationId }) => locationId === placeId)
  return grid && anchor && gridSquareAt(grid, anchor)
}
