import type { MapRecord } from '../../records/world/map-record.ts'
import type { MapScale } from '../../records/world/map-scale.ts'
import { scaleBarLength } from './measure.ts'

/** How long a part of a map's width is in the world; nothing on a map with neither grid nor scale. */
export function mapDistance(
  { grid, scale }: Pick<MapRecord, 'grid' | 'scale'>,
  fraction: number,
): { value: number; unit: MapScale['unit'] } | undefined {
  if (grid) return { value: (fraction * grid.feetPerTile * grid.columns) / grid.width, unit: 'ft' }
  const bar = scale ? scaleBarLength(scale) : 0
  return scale && bar > 0 ? { value: (fraction * scale.aspect * scale.distance) / bar, unit: scale.unit } : undefined
}

/** The part of a map's width that a distance in its own unit takes, up to twice the width. */
export function mapAreaRatio(map: Pick<MapRecord, 'grid' | 'scale'>, distance: number): number | undefined {
  const width = mapDistance(map, 1)?.value ?? 0
  return width > 0 && distance > 0 ? Math.min(2, distance / width) : undefined
}
