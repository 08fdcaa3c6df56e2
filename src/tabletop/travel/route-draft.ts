import type { JourneyLeg, RoutePoint } from '#model/records/party/journey.ts'
import type { ScreenPoint } from '../camera/camera.ts'

/** A way while it is drawn. */
export interface RouteDraft {
  readonly waypoints: readonly RoutePoint[]
  /** By leg: the land that somebody chose. A leg without an entry has the usual one. */
  readonly terrain: readonly (JourneyLeg | undefined)[]
}

export const emptyRoute: RouteDraft = { waypoints: [], terrain: [] }

export const mostWaypoints = 100

/** A leg that a new point splits keeps its land on both halves. */
export function insertWaypoint({ waypoints, terrain }: RouteDraft, point: RoutePoint, index: number): RouteDraft {
  const halved = index > 0 ? terrain[index - 1] : undefined
  return {
    waypoints: waypoints.toSpliced(index, 0, point),
    terrain: withEntryAt(terrain, Math.max(0, index - 1), halved),
  }
}

function withEntryAt(terrain: RouteDraft['terrain'], index: number, entry: JourneyLeg | undefined) {
  const filled = Array.from({ length: Math.max(terrain.length, index) }, (_, leg) => terrain[leg])
  return filled.toSpliced(index, 0, entry)
}

/** Of two legs that become one, the earlier one's land stays. */
export function removeWaypoint({ waypoints, terrain }: RouteDraft, index: number): RouteDraft {
  return { waypoints: waypoints.toSpliced(index, 1), terrain: terrain.toSpliced(index, 1) }
}

export function moveWaypoint({ waypoints, terrain }: RouteDraft, index: number, point: RoutePoint): RouteDraft {
  return { waypoints: waypoints.with(index, point), terrain }
}

export function setTerrain({ waypoints, terrain }: RouteDraft, leg: number, land: JourneyLeg): RouteDraft {
  return { waypoints, terrain: waypoints.slice(1).map((_, index) => (index === leg ? land : terrain[index])) }
}

/** Between two places there is a road; elsewhere, nobody knows. */
function usualTerrain(from: RoutePoint | undefined, to: RoutePoint): JourneyLeg {
  return from?.locationId !== undefined && to.locationId !== undefined
    ? { environment: 'Roads' }
    : { environment: 'Wilderness', biome: 'Grassland' }
}

export function legTerrain({ waypoints, terrain }: RouteDraft): JourneyLeg[] {
  return waypoints.slice(1).map((to, index) => terrain[index] ?? usualTerrain(waypoints[index], to))
}

const legReach = 14

/** Where a tapped point belongs in the way: into the leg under the finger, or else at the end. */
export function placeInRoute(waypoints: readonly ScreenPoint[], tap: ScreenPoint): number {
  const leg = waypoints.findIndex((to, index) => {
    const from = waypoints[index - 1]
    if (!from) return false
    const [dx, dy] = [to.x - from.x, to.y - from.y]
    const share = ((tap.x - from.x) * dx + (tap.y - from.y) * dy) / (dx * dx + dy * dy || 1)
    const away = Math.hypot(from.x + share * dx - tap.x, from.y + share * dy - tap.y)
    // Close to its ends, the tap is meant for what lies beyond them.
    return away <= legReach && share >= 0.08 && share <= 0.92
  })
  return leg < 0 ? waypoints.length : leg
}
