import type { Voyage } from '../../records/fleet/voyage.ts'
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
