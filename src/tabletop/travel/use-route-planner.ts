import { useState } from 'react'
import { clamp } from '#model/base/clamp.ts'
import { attempt } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Journey, JourneyLeg, RoutePoint } from '#model/records/party/journey.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import type { MapScale } from '#model/records/world/map-scale.ts'
import { journeyFrame, routeLegDeciMiles, snapRoutePoint } from '#model/rules/maps/measure.ts'
import { type Store, useOwnStore } from '#platform/store.ts'
import { runWithContextGuard } from '#shell/drafts/context-guard.ts'
import { useDraftGuard } from '#shell/drafts/use-draft-guard.ts'
import type { Seat } from '#storage/device/seat.ts'
import { toScreen } from '../camera/camera.ts'
import type { MapCameraControl } from '../camera/map-camera.ts'
import { openJourneyFor } from './open-journey.ts'
import {
  emptyRoute,
  insertWaypoint,
  legTerrain,
  mostWaypoints,
  moveWaypoint,
  placeInRoute,
  removeWaypoint,
  type RouteDraft,
  setTerrain,
} from './route-draft.ts'

/** A handle that follows a finger. */
export interface DraggedHandle {
  readonly index: number
  readonly point: MapPoint
}

export type ScaleDraft = Omit<MapScale, 'aspect'>

interface PlannerInput {
  map: MapRecord
  table: CampaignTable
  seat: Seat
  camera: MapCameraControl
  /** The picture's width divided by its height. */
  ratio: number | undefined
  /** Where the travellers stand now. */
  from: MapPoint | undefined
  chosenGroup?: string | undefined
  /** Brings points of the map out from under the panel. */
  show: (points: readonly MapPoint[]) => void
}

/** Whoever draws a way must see where it can lead. Only the edge may be cut. */
const wholePicture: readonly MapPoint[] = [
  { x: 0.05, y: 0.05 },
  { x: 0.95, y: 0.95 },
]

const usualScale: ScaleDraft = { a: { x: 0.3, y: 0.5 }, b: { x: 0.7, y: 0.5 }, distance: 20, unit: 'mi' }

/** Draws the way of a journey on the open map. It changes nothing in the campaign but the map's scale bar. */
export function useRoutePlanner({ map, table, seat, camera, ratio, from, chosenGroup, show }: PlannerInput) {
  const [state, setState] = useState({ mapId: map.id, isOpen: false, first: emptyRoute, route: emptyRoute })
  const [scale, setScale] = useState<ScaleDraft>()
  const [told, tell] = useState('')
  const drag = useOwnStore<DraggedHandle | undefined>(() => undefined)
  let { isOpen, first, route } = state
  if (state.mapId !== map.id) {
    ;[isOpen, first, route] = [false, emptyRoute, emptyRoute]
    setState({ mapId: map.id, isOpen, first, route })
    setScale(undefined)
  }
  const draw = (next: RouteDraft) => setState((last) => ({ ...last, route: next }))

  const frame = journeyFrame(map)
  const isDrawing = isOpen && frame !== undefined && !scale
  const { waypoints } = route
  const aspect = ratio ?? 1
  const snap = (point: MapPoint) => snapRoutePoint(map, point, { aspect })
  const start: RouteDraft = from ? { waypoints: [snap(from)], terrain: [] } : emptyRoute
  const measure = (points: readonly RoutePoint[]) =>
    frame && points.length > 1 ? attempt(() => routeLegDeciMiles(frame, points)) : []
  const measured = measure(waypoints)
  const isLong = waypoints.length > start.waypoints.length
  useDraftGuard(isOpen && isLong && route !== first, 'Route plan')

  /** What was done, and how long the leg is that now leads there. */
  const tellWaypoint = (next: RouteDraft, index: number, deed: string) => {
    const legs = measure(next.waypoints)
    const length = typeof legs === 'string' ? undefined : legs[index - 1]
    const leg = length === undefined ? '' : `, leg ${index} ${(length / 10).toFixed(1)} miles`
    tell(`Waypoint ${index + 1} ${deed}${leg}`)
  }
  const insert = (point: MapPoint, place: number) => {
    if (!isDrawing) return undefined
    if (waypoints.length >= mostWaypoints) return tell('A route has at most 100 waypoints.')
    const index = clamp(place, 0, waypoints.length)
    const waypoint = snap(point)
    const isThere = ({ x, y }: RoutePoint) => x === waypoint.x && y === waypoint.y
    if (waypoints.slice(Math.max(0, index - 1), index + 1).some(isThere)) return undefined
    const next = insertWaypoint(route, waypoint, index)
    draw(next)
    return tellWaypoint(next, index, 'added')
  }
  const remove = (index: number) => {
    draw(removeWaypoint(route, index))
    tell(`Waypoint ${index + 1} removed`)
  }
  const showRoute = ({ waypoints: points }: RouteDraft) => show(points.length > 1 ? points : wholePicture)
  const finish = () => {
    setState({ mapId: map.id, isOpen: false, first: emptyRoute, route: emptyRoute })
    setScale(undefined)
    tell('')
  }

  return {
    isOpen,
    /** Taps on the map are waypoints. */
    isDrawing,
    frame,
    route,
    terrain: legTerrain(route),
    /** In tenths of a mile; empty while they can't be measured. */
    legs: typeof measured === 'string' ? [] : measured,
    /** Why they can't. */
    fault: typeof measured === 'string' ? measured : '',
    told,
    drag,
    aspect,
    canUndo: isLong,
    /** Begins with the journey that is asked for, or the one that waits and may be changed, or where the travellers are. */
    start: (asked?: Journey) => {
      const { journey, isEditable } = openJourneyFor(table, seat, chosenGroup)
      const plan = asked ?? (isEditable ? journey : undefined)
      const begun = plan?.mapId === map.id && plan.points ? { waypoints: plan.points, terrain: plan.legs } : start
      setState({ mapId: map.id, isOpen: true, first: begun, route: begun })
      setScale(undefined)
      tell('')
      showRoute(begun)
    },
    /** For other travellers, who stand elsewhere. A way that begins at a place of its own stays. */
    startFrom: (other: MapPoint | undefined) => {
      const [left] = start.waypoints
      const [begin] = waypoints
      if (other && left && begin?.x === left.x && begin.y === left.y) draw(moveWaypoint(route, 0, snap(other)))
    },
    /** Asks first if a way would be lost. */
    close: () => runWithContextGuard(finish),
    /** For a way that has been handed on. */
    finish,
    /** The way was saved as it is: leaving it loses nothing. */
    keep: () => setState((last) => ({ ...last, first: last.route })),
    tap: (point: MapPoint) => {
      const view = camera.read()
      const onScreen = waypoints.map((waypoint) => toScreen(view, waypoint))
      insert(point, placeInRoute(onScreen, toScreen(view, point)))
    },
    addAt: (point: MapPoint) => insert(point, waypoints.length),
    move: (index: number, point: MapPoint) => {
      const next = moveWaypoint(route, index, snap(point))
      draw(next)
      tellWaypoint(next, index, 'moved')
    },
    remove,
    removeLast: () => {
      if (isLong) remove(waypoints.length - 1)
    },
    setTerrain: (leg: number, land: JourneyLeg) => draw(setTerrain(route, leg, land)),
    clear: () => {
      draw(start)
      tell('Route cleared')
    },

    /** The scale bar while the DM sets it. */
    scale,
    setScale,
    endScale: () => {
      setScale(undefined)
      showRoute(route)
    },
    beginScale: () => {
      const { a, b, distance, unit } = map.scale ?? usualScale
      setScale({ a, b, distance, unit })
      show([a, b])
      tell('Drag the two blue handles to the ends of a known distance.')
    },
  }
}

export type RoutePlanner = ReturnType<typeof useRoutePlanner>
export type DragStore = Store<DraggedHandle | undefined>
