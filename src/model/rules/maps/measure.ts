import { canonicalJson } from '../../base/canonical-json.ts'
import { clamp } from '../../base/clamp.ts'
import { must, refuse } from '../../base/refusal.ts'
import { type JourneyFrame, longestJourney, type RoutePoint } from '../../records/party/journey.ts'
import type { MapGrid } from '../../records/world/map-grid.ts'
import type { MapPoint } from '../../records/world/map-point.ts'
import type { MapAnchor, MapRecord } from '../../records/world/map-record.ts'
import type { MapScale } from '../../records/world/map-scale.ts'
import { placeAnchors } from '../places/location-anchor.ts'
import { distance, slack } from './distance.ts'
import { feetPerMile, gridStepCost, gridToImage, milesPerUnit } from './geometry.ts'

// Every route of the campaign, of parties, coaches and ships alike, is measured here, in whole tenths of a mile.

export interface GridSquare {
  column: number
  row: number
}

/** What routes on a map are measured on. A grid holds over a scale bar; with neither, the map carries no routes. */
export function journeyFrame({ grid, scale }: Pick<MapRecord, 'grid' | 'scale'>): JourneyFrame | undefined {
  if (grid) return { kind: 'grid', grid }
  return scale && { kind: 'scale', scale }
}

/** The square under a point; the far edges belong to the last column and row. */
export function gridSquareAt(grid: MapGrid, point: MapPoint): GridSquare | undefined {
  const [u, v] = [(point.x - grid.x) / grid.width, (point.y - grid.y) / grid.height]
  if (u < 0 || v < 0 || u > 1 || v > 1) return undefined
  return {
    column: Math.min(grid.columns - 1, Math.floor(u * grid.columns)),
    row: Math.min(grid.rows - 1, Math.floor(v * grid.rows)),
  }
}

export function inSameSquare(grid: MapGrid, one: MapPoint, other: MapPoint): boolean {
  const [a, b] = [gridSquareAt(grid, one), gridSquareAt(grid, other)]
  return a !== undefined && a.column === b?.column && a.row === b.row
}

export function gridSquareCentre(grid: MapGrid, { column, row }: GridSquare): MapPoint {
  return gridToImage(grid, { x: column + 0.5, y: row + 0.5 })
}

export function gridFeetBetween(grid: MapGrid, from: GridSquare, to: GridSquare): number {
  return gridPathFeet(grid, [from, to])
}

/** The feet of each step of a way over the grid. */
export function gridPathStepFeet(grid: MapGrid, squares: readonly GridSquare[]): number[] {
  let carry = 0
  return squares.slice(1).map((to, index) => {
    const from = squares[index] ?? to
    const step = gridStepCost(to.column - from.column, to.row - from.row, grid.diagonal, carry)
    carry = step.carry
    return step.tiles * grid.feetPerTile
  })
}

export function gridPathFeet(grid: MapGrid, squares: readonly GridSquare[]): number {
  return sum(gridPathStepFeet(grid, squares))
}

/** The point at a share of a way over the grid. */
export function gridRoutePoint(
  { grid, points }: { grid: MapGrid; points: readonly GridSquare[] },
  fraction: number,
): MapPoint {
  const centres = points.map((square) => gridSquareCentre(grid, square))
  return pointAlong(centres, gridPathStepFeet(grid, points), fraction)
}

/** Lengths on a picture count in its heights, so that wide and tall ones measure alike. */
function scaleBarLength({ a, b, aspect }: MapScale): number {
  return distance((b.x - a.x) * aspect, b.y - a.y)
}

export function scaleDistance(scale: MapScale, from: MapPoint, to: MapPoint): number {
  return (distance((to.x - from.x) * scale.aspect, to.y - from.y) / scaleBarLength(scale)) * scale.distance
}

/** How much of the picture's width one mile, kilometre or foot covers, in percent. */
export function scalePercentOfWidth(scale: MapScale): number {
  return (scaleBarLength(scale) / scale.aspect / scale.distance) * 100
}

export function toMiles(length: number, unit: MapScale['unit']): number {
  return length * milesPerUnit[unit]
}

function toDeciMiles(miles: number): number {
  return Math.max(0, Math.round(miles * 10 + slack))
}

/** The length of each leg. */
export function routeLegDeciMiles(frame: JourneyFrame, points: readonly MapPoint[]): number[] {
  if (frame.kind === 'scale') {
    const { scale } = frame
    return points
      .slice(1)
      .map((to, index) => toDeciMiles(toMiles(scaleDistance(scale, points[index] ?? to, to), scale.unit)))
  }
  const squares = points.map(
    (point) => gridSquareAt(frame.grid, point) ?? refuse("Every waypoint must be inside the map's grid."),
  )
  return gridPathStepFeet(frame.grid, squares).map((feet) => toDeciMiles(feet / feetPerMile))
}

interface PlannedRoute {
  points?: readonly RoutePoint[] | undefined
  pace: { milesPerDay: number }
  forcedMarchHours: number
}

/** Measures a route as its review fixes it. */
export function measureJourneyRoute(
  map: Pick<MapRecord, 'grid' | 'scale'>,
  { points, pace, forcedMarchHours }: PlannedRoute,
) {
  const frame = journeyFrame(map) ?? refuse("Set the map's scale before planning a journey on it.")
  const legDeciMiles = routeLegDeciMiles(frame, points ?? refuse('The journey has no route.'))
  const length = sum(legDeciMiles)
  must(length > 0, 'Draw a route with some distance to travel.')
  const durationMinutes = travelMinutes(length, pace.milesPerDay, forcedMarchHours)
  must(
    durationMinutes <= longestJourney,
    'This journey would take more than 3,650 days. Shorten the route or choose a faster pace.',
  )
  return { frame, fingerprint: canonicalJson(frame), legDeciMiles, durationMinutes }
}

/** The minutes of a journey. A day's march has eight hours; each further one adds an eighth to the day's way. */
export function travelMinutes(deciMiles: number, milesPerDay: number, forcedMarchHours = 0): number {
  must(Number.isSafeInteger(deciMiles) && deciMiles >= 0, 'Route distance is invalid.')
  must(isWhole(milesPerDay, 1, 200), 'Pace must be 1–200 miles a day.')
  must(isWhole(forcedMarchHours, 0, 8), 'Forced march is 0–8 extra hours a day.')
  // In whole numbers, so that no part of a minute is lost or won.
  const [ways, pace] = [BigInt(deciMiles) * 144n * 8n, BigInt(milesPerDay * (8 + forcedMarchHours))]
  return Number((ways + pace - 1n) / pace)
}

export function minutesToDays(minutes: number): number {
  return Math.max(1, Math.ceil(minutes / 1440))
}

/** The point at a share of a route whose legs have these lengths. */
export function pointAlongLegs(points: readonly MapPoint[], legs: readonly number[], fraction: number): MapPoint {
  const { x, y } = pointAlong(points, legs, fraction)
  return { x, y }
}

function pointAlong(points: readonly MapPoint[], legs: readonly number[], fraction: number): MapPoint {
  const last = points.at(-1) ?? { x: 0, y: 0 }
  const total = sum(legs)
  let rest = total * clamp(fraction, 0, 1)
  for (const [index, length] of legs.entries()) {
    if (total > 0 && length > 0 && rest <= length) {
      const [from, to] = [points[index] ?? last, points[index + 1] ?? last]
      const share = rest / length
      return { x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share }
    }
    rest -= length
  }
  return last
}

/** The leg that a share of a route lies on. Whoever stands on a waypoint has the leg ahead. */
export function legIndexAt(legs: readonly number[], fraction: number): number {
  let rest = sum(legs) * clamp(fraction, 0, 1)
  const index = legs.findIndex((length) => {
    if (length > 0 && rest < length) return true
    rest -= length
    return false
  })
  return index < 0 ? Math.max(0, legs.length - 1) : index
}

interface JourneyDay {
  day: number
  deci: number
  /** The legs that are walked on it. */
  legs: number[]
  /** The minute of the day at which the journey ends. */
  arrivalMinute?: number
}

/** A stretch of a journey, day by day. */
export function journeyDayPlan(
  legs: readonly number[],
  duration: number,
  from: number,
  to: number,
  firstDay: number,
): JourneyDay[] {
  const days: JourneyDay[] = []
  for (let start = from; start < to; start += 1440) {
    const end = Math.min(to, start + 1440)
    const [first, last] = [start / duration, Math.max(start / duration, end / duration - slack)]
    const walked: number[] = []
    for (let leg = legIndexAt(legs, first); leg <= legIndexAt(legs, last); leg += 1) walked.push(leg)
    days.push({
      day: firstDay + days.length,
      deci: Math.round((sum(legs) * (end - start)) / duration),
      legs: walked,
      ...(end === duration && { arrivalMinute: end - start }),
    })
  }
  return days
}

export function legDays(deciMiles: number, milesPerDay: number): number {
  return deciMiles / 10 / milesPerDay
}

/** On which days a leg is walked at this pace, counted from 1. */
export function legDayRange(
  legs: readonly number[],
  index: number,
  milesPerDay: number,
): { startDay: number; endDay: number } {
  const before = sum(legs.slice(0, index))
  const startDay = Math.floor(legDays(before, milesPerDay)) + 1
  return { startDay, endDay: Math.max(startDay, Math.ceil(legDays(before + (legs[index] ?? 0), milesPerDay) - slack)) }
}

/** A time of day as one says it on the road: "about 3 pm". */
export function timeOfDayText(minute: number): string {
  const hour = Math.round(minute / 60) % 24
  if (hour === 0) return 'about midnight'
  if (hour === 12) return 'about noon'
  return `about ${hour % 12} ${hour < 12 ? 'am' : 'pm'}`
}

export function formatMiles(deciMiles: number): string {
  return `${(deciMiles / 10).toFixed(1)} mi`
}

/** How near to something on a map counts as there, as a share of the picture's height. */
export const snapRadius = 0.035

/**
 * Where a tapped point becomes a waypoint: at a place nearby, and on a grid in the middle of its square. All of a place's
 * square leads there: its middle would look just like the place, and the journey would end beside it.
 */
export function snapRoutePoint(
  map: Pick<MapRecord, 'anchors' | 'connected' | 'grid'>,
  tapped: MapPoint,
  { aspect = 1 } = {},
): RoutePoint {
  const { grid } = map
  const point = { x: clamp(tapped.x, 0, 1), y: clamp(tapped.y, 0, 1) }
  let anchor: MapAnchor | undefined
  let nearest = Infinity
  for (const candidate of placeAnchors(map)) {
    const away = distance((candidate.x - point.x) * aspect, candidate.y - point.y)
    const isThere = away <= snapRadius || (grid && inSameSquare(grid, candidate, point))
    if (isThere && away <= nearest) [anchor, nearest] = [candidate, away]
  }
  const place = anchor && { locationId: anchor.locationId }
  if (!grid) return anchor ? { x: anchor.x, y: anchor.y, ...place } : point
  const square = gridSquareAt(grid, anchor ?? point)
  return square ? { ...gridSquareCentre(grid, square), ...place } : point
}

/** Waypoints as they are typed, "3,4; 10,4", counted from 1. */
export function parseWaypointText(text: string, { columns, rows }: Pick<MapGrid, 'columns' | 'rows'>): GridSquare[] {
  if (text.trim() === '') return []
  return text.split(';').map((piece) => {
    const [, column, row] = /^\s*(\d+)\s*,\s*(\d+)\s*$/.exec(piece) ?? []
    must(column !== undefined, 'Enter waypoints as column,row; column,row.')
    const square = { column: Number(column) - 1, row: Number(row) - 1 }
    must(isWhole(square.column, 0, columns - 1) && isWhole(square.row, 0, rows - 1), 'A waypoint is outside the grid.')
    return square
  })
}

export function formatWaypointText(squares: readonly GridSquare[]): string {
  return squares.map(({ column, row }) => `${column + 1},${row + 1}`).join('; ')
}

function isWhole(value: number, least: number, most: number): boolean {
  return Number.isInteger(value) && value >= least && value <= most
}

function sum(numbers: readonly number[]): number {
  return numbers.reduce((total, number) => total + number, 0)
}
