import { findById } from '#model/base/index-of-id.ts'
import { must } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import { isOpenVoyage, type Voyage } from '#model/records/fleet/voyage.ts'
import type { RoutePoint } from '#model/records/party/journey.ts'
import type { MapGrid } from '#model/records/world/map-grid.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { canAccessPropertyStorage } from '#model/rules/estates/storage-access.ts'
import { portSquare } from '#model/rules/fleet/port-square.ts'
import { placeAnchors } from '#model/rules/places/location-anchor.ts'
import {
  formatWaypointText,
  type GridSquare,
  gridPathStepFeet,
  gridSquareAt,
  gridSquareCentre,
  parseWaypointText,
} from '#model/rules/maps/measure.ts'
import { createStore } from '#platform/store.ts'
import type { Seat } from '#storage/device/seat.ts'
import { waypointLabel } from './journey-words.ts'

/** Where a ship shall go, on its way between the map and the request for the voyage. */
export interface PendingVoyageRoute {
  propertyId: string
  destinationId: string
  mapRoute?: Voyage['mapRoute']
}

/** The one of this window. */
export const pendingVoyageRoute = createStore<PendingVoyageRoute | undefined>(undefined)

export const setPendingVoyageRoute = pendingVoyageRoute.write

export function pendingVoyageRouteFor(propertyId: string): PendingVoyageRoute | undefined {
  const pending = pendingVoyageRoute.read()
  return pending?.propertyId === propertyId ? pending : undefined
}

const mostBetweenPorts = 98

export function parseVoyageWaypoints(text: string, grid: MapGrid): GridSquare[] {
  const squares = parseWaypointText(text, grid)
  must(squares.length <= mostBetweenPorts, 'Use up to 98 intermediate waypoints.')
  return squares
}

/** The address at which a ship's way is drawn. */
export function voyagePlanLink(mapId: string, propertyId: string): string {
  return `/maps?map=${encodeURIComponent(mapId)}&plan=${encodeURIComponent(`ship:${propertyId}`)}`
}

/** The ship that such an address speaks of. */
export function plannedShipId(plan: string): string | undefined {
  return /^ship:(.+)$/s.exec(plan)?.[1]
}

/** A ship that could leave from a port on the map. */
interface ShipInPort {
  id: string
  name: string
  locationId: string
  milesPerDay: number
}

/** The ships that somebody can plan a voyage for on this map. */
export function shipsInPort(table: CampaignTable, map: MapRecord, seat: Seat): ShipInPort[] {
  const { vessels, voyages } = readFleet(table.journal.fleet)
  const operations = readPropertyOperations(table.journal.propertyOperations)
  const busy = new Set(voyages.filter(isOpenVoyage).map(({ propertyId }) => propertyId))
  return vessels.flatMap(({ propertyId, mode, stats: { milesPerDay } }) => {
    const { name = '', quantity = 0, locationId } = findById(table.holdings, propertyId) ?? {}
    const isFree = quantity > 0 && mode === 'docked' && !busy.has(propertyId)
    const isHere = map.grid && placeAnchors(map).some((anchor) => anchor.locationId === locationId)
    if (!locationId || !isFree || !isHere || !canAccessPropertyStorage(table, operations, propertyId, seat)) return []
    return [{ id: propertyId, name, locationId, milesPerDay }]
  })
}

/** The two ports, where a voyage's way begins and ends. */
export function voyageEnds(map: MapRecord, placeIds: readonly [string, string]): readonly RoutePoint[] | undefined {
  const ends = placeIds.flatMap((locationId) => {
    const square = portSquare(map, locationId)
    return map.grid && square ? { ...gridSquareCentre(map.grid, square), locationId } : []
  })
  return ends.length === 2 ? ends : undefined
}

/** How many squares each leg crosses. */
export function legTiles({ grid }: MapRecord, squares: readonly GridSquare[]): number[] {
  return grid ? gridPathStepFeet(grid, squares).map((feet) => Math.round(feet / grid.feetPerTile)) : []
}

/** A point of a ship's way: its place, or else its square. */
export function voyagePointLabel(table: CampaignTable, { grid }: MapRecord, point: RoutePoint, index: number): string {
  if (point.locationId !== undefined) return waypointLabel(table, point)
  const square = grid && gridSquareAt(grid, point)
  return square ? formatWaypointText([square]) : `Point ${index + 1}`
}
