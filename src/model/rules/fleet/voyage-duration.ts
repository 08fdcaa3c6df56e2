import { sameCanonical } from '../../base/canonical-json.ts'
import { findById } from '../../base/index-of-id.ts'
import type { Vessel } from '../../records/fleet/vessel.ts'
import type { Voyage } from '../../records/fleet/voyage.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { minutesOfDay } from '../finance/campaign-minute.ts'
import { feetPerMile } from '../maps/geometry.ts'
import { gridPathFeet } from '../maps/measure.ts'

/** How long a ship takes over its route; 0 where the route has no length or the ship no pace. */
export function mappedVoyageMinutes({ grid, points }: NonNullable<Voyage['mapRoute']>, milesPerDay: number): number {
  const feet = gridPathFeet(grid, points)
  if (feet <= 0 || milesPerDay <= 0) return 0
  // Multiplied before it is divided, and without what floating point adds: 31 miles at 30 a day are 1,488 minutes.
  const minutes = (feet * minutesOfDay) / (milesPerDay * feetPerMile)
  return Math.max(1, Math.ceil(Number(minutes.toPrecision(12))))
}

/** A proposal with the time that it takes by now: the ship may have become slower since, and the map's squares larger. */
export function remeasuredVoyage(
  voyage: Voyage,
  { stats }: Pick<Vessel, 'stats'>,
  maps: readonly Pick<MapRecord, 'id' | 'grid'>[],
): Voyage {
  const { mapRoute: drawn, status } = voyage
  if (!drawn || status !== 'proposed') return voyage
  const grid = findById(maps, drawn.mapId)?.grid
  const { feetPerTile, diagonal } = grid ?? drawn.grid
  // Over squares that lie elsewhere, the way would be another one.
  const mapRoute = sameCanonical(grid, { ...drawn.grid, feetPerTile, diagonal }) && grid ? { ...drawn, grid } : drawn
  const durationMinutes = mappedVoyageMinutes(mapRoute, stats.milesPerDay) || voyage.durationMinutes
  return { ...voyage, mapRoute, durationMinutes }
}
