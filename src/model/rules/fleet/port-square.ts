import type { MapRecord } from '../../records/world/map-record.ts'
import { type GridSquare, gridSquareAt } from '../maps/measure.ts'
import { placeAnchors } from '../places/location-anchor.ts'

/** Where ships put in at a place on a map's grid; nothing where the map doesn't show that. */
export function portSquare(
  map: Pick<MapRecord, 'anchors' | 'connected' | 'grid'>,
  placeId: string,
): GridSquare | undefined {
  const { grid } = map
  const anchor = placeAnchors(map).find(({ locationId }) => locationId === placeId)
  return grid && anchor && gridSquareAt(grid, anchor)
}
