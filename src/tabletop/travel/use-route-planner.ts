import { useState } from 'react'
import { clamp } from '#model/base/clamp.ts'
import { findById } from '#model/base/index-of-id.ts'
import { attempt } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Journey, JourneyLeg, RoutePoint } from '#model/records/party/journey.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import type { MapScale } from '#model/records/world/map-scale.ts'
import {
  type GridSquare,
  gridSquareAt,
  gridSquareCentre,
  journeyFrame,
  routeLegDeciMiles,
  snapRoutePoint,
} from '#model/rules/maps/measure.ts'
import { type Store, useOwnStore } from '#platform/store.ts'
import { runWithContextGuard } from '#shell/drafts/context-guard.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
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
import { pendingVoyageRouteFor, shipsInPort, voyageEnds } from './voyage-route.ts'

/** A handle that follows a finger. */
interface DraggedHandle {
  readonly index: number
  readonly point: MapPoint
}

export type ScaleDraft = Omit<MapScale, 'aspect'>

/** What is chosen of a voyage: its ship and where it leads. */
interface VoyageChoice {
  readonly shipId: string
  readonly destinationId: string
}

/** A way while the planner is open. */
interface Plan {
  /** What the draft began with. */
  first: RouteDraft
  route: RouteDraft
  /** Where the travellers stood then. */
  from?: MapPoint | undefined
  /** Absent while a journey is planned. */
  choice?: VoyageChoice | undefined
}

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

interface Travellers {
  groupId: string | undefined
  /** Where they stand now. */
  from: MapPoint | undefined
}

/** Whoever draws a way must see where it can lead. Only the edge may be cut. */
const wholePicture: readonly MapPoint[] = [
  { x: 0.05, y: 0.05 },
  { x: 0.95, y: 0.95 },
]

interface PlannerDraft {
  plan?: Plan | undefined
}

/** What would be lost: a way that leads on from where it began. */
function drawnPlan({ plan }: PlannerDraft): Plan | undefined {
  if (!plan || plan.route === plan.first) return undefined
  return plan.route.waypoints.length > (plan.choice || !plan.from ? 0 : 1) ? plan : undefined
}

const usualScale: ScaleDraft = { a: { x: 0.3, y: 0.5 }, b: { x: 0.7, y: 0.5 }, distance: 20, unit: 'mi' }

/** Draws the way of a journey or a voyage on the open map. It changes nothing in the campaign but the map's scale bar. */
export function useRoutePlanner({ map, table, seat, camera, ratio, from, chosenGroup, show }: PlannerInput) {
  const edit = useDraft<PlannerDraft>({
    form: `route/${map.id}`,
    subject: 'Route plan',
    blank: () => ({ plan: undefined }),
    isSame: (a, b) => drawnPlan(a) === drawnPlan(b),
  })
  const { plan } = edit.draft
  const setPlan = (next: Plan | undefined) => edit.change({ plan: next })
  const [scaling, setScaling] = useState<{ mapId: string; scale: ScaleDraft }>()
  const scale = scaling?.mapId === map.id ? scaling.scale : undefined
  const setScale = (next?: ScaleDraft) => setScaling(next && { mapId: map.id, scale: next })
  const [told, tell] = useState('')
  const drag = useOwnStore<DraggedHandle | undefined>(() => undefined)
  const isOpen = plan !== undefined
  const { first, route, choice } = plan ?? { first: emptyRoute, route: emptyRoute }
  const draw = (next: RouteDraft) => edit.setDraft(({ plan: last }) => ({ plan: last && { ...last, route: next } }))

  const frame = journeyFrame(map)
  const ships = choice ? shipsInPort(table, map, seat) : []
  const endsOf = ({ shipId, destinationId }: VoyageChoice) => {
    const port = findById(ships, shipId)?.locationId
    return port && destinationId ? voyageEnds(map, [port, destinationId]) : undefined
  }
  const ends = choice && endsOf(choice)
  const isDrawing = isOpen && frame !== undefined && !scale && (!choice || ends !== undefined)
  const { waypoints } = route
  /** The whole way: a ship's begins and ends in its ports. */
  const pointsOf = (between: readonly RoutePoint[]) => {
    const [from, to] = ends ?? []
    if (!choice) return between
    return from && to ? [from, ...between, to] : []
  }
  const points = pointsOf(waypoints)
  /** How many points stand before the waypoints. */
  const offset = choice ? 1 : 0
  const aspect = ratio ?? 1
  const snap = (point: MapPoint) => snapRoutePoint(map, point, { aspect })
  const startAt = (point: MapPoint | undefined): RouteDraft =>
    point ? { waypoints: [snap(point)], terrain: [] } : emptyRoute
  const start = choice ? emptyRoute : startAt(from)
  const measure = (way: readonly RoutePoint[]) =>
    frame && way.length > 1 ? attempt(() => routeLegDeciMiles(frame, way)) : []
  const measured = measure(points)
  const isLong = waypoints.length > start.waypoints.length

  /** The journey that is asked for, or the one that waits and may be changed, or where the travellers are. */
  const beginningFor = (travellers: Travellers, asked?: Journey): RouteDraft => {
    const { journey, isEditable } = openJourneyFor(table, seat, travellers.groupId)
    const plan = asked ?? (isEditable ? journey : undefined)
    return plan?.mapId === map.id && plan.points
      ? { waypoints: plan.points, terrain: plan.legs }
      : startAt(travellers.from)
  }
  // Once the travellers have gone on, the way that was sent leads from where they aren't any more.
  if (plan && !choice && route === first && (plan.from?.x !== from?.x || plan.from?.y !== from?.y)) {
    const begun = beginningFor({ groupId: chosenGroup, from })
    setPlan({ first: begun, route: begun, from })
  }

  /** What was done, and how long the leg is that now leads there, or for a ship on from there. */
  const tellWaypoint = (next: RouteDraft, index: number, deed: string) => {
    const legs = measure(pointsOf(next.waypoints))
    const number = index + 1 + offset
    const leg = choice ? number : index
    const length = typeof legs === 'string' ? undefined : legs[leg - 1]
    tell(`Waypoint ${number} ${deed}${length === undefined ? '' : `, leg ${leg} ${(length / 10).toFixed(1)} miles`}`)
  }
  const insert = (point: MapPoint, place: number) => {
    if (!isDrawing) return undefined
    if (points.length >= mostWaypoints) return tell('A route has at most 100 waypoints.')
    const index = clamp(place, 0, waypoints.length)
    const waypoint = snap(point)
    const isThere = ({ x, y }: RoutePoint) => x === waypoint.x && y === waypoint.y
    if (points.slice(Math.max(0, index + offset - 1), index + offset + 1).some(isThere)) return undefined
    const next = insertWaypoint(route, waypoint, index)
    draw(next)
    return tellWaypoint(next, index, 'added')
  }
  const remove = (index: number) => {
    draw(removeWaypoint(route, index))
    tell(`Waypoint ${index + 1 + offset} removed`)
  }
  const showRoute = ({ waypoints: way }: RouteDraft) => show(way.length > 1 ? way : wholePicture)
  const open = (begun: RouteDraft, chosen?: VoyageChoice, at = from) => {
    setPlan({ first: begun, route: begun, from: at, choice: chosen })
    setScale()
    tell('')
  }
  const finish = () => {
    setPlan(undefined)
    setScale()
    tell('')
  }

  return {
    isOpen,
    edit,
    /** Taps on the map are waypoints. */
    isDrawing,
    frame,
    route,
    /** The waypoints, for a ship between its ports. */
    points,
    offset,
    /** Of a voyage; absent while a journey is planned. */
    voyage: choice && {
      ...choice,
      ships,
      ship: findById(ships, choice.shipId),
      hasEnds: ends !== undefined,
      squares: squaresOf(map, points),
    },
    terrain: legTerrain(route),
    /** In tenths of a mile; empty while they can't be measured. */
    legs: typeof measured === 'string' ? [] : measured,
    /** Why they can't. */
    fault: typeof measured === 'string' ? measured : '',
    told,
    drag,
    aspect,
    canUndo: isLong,
    start: (asked?: Journey, travellers: Travellers = { groupId: chosenGroup, from }) => {
      const begun = beginningFor(travellers, asked)
      open(begun, undefined, travellers.from)
      showRoute(begun)
    },
    /** For a ship, with what its request says already. */
    startVoyage: (shipId = '') => {
      const { destinationId = '', mapRoute } = pendingVoyageRouteFor(shipId) ?? {}
      const { grid } = map
      const squares = grid && mapRoute?.mapId === map.id ? mapRoute.points.slice(1, -1) : []
      const waypoints = squares.flatMap((square) => (grid ? gridSquareCentre(grid, square) : []))
      open({ waypoints, terrain: [] }, { shipId, destinationId })
      show(wholePicture)
    },
    /** Another ship or port begins another way. */
    chooseVoyage: (changes: Partial<VoyageChoice>) => {
      if (!choice) return
      const chosen = { ...choice, ...changes }
      open(emptyRoute, chosen)
      show(endsOf(chosen) ?? wholePicture)
    },
    /** Takes over a way that was typed. */
    draw: (way: readonly RoutePoint[]) => draw({ waypoints: way, terrain: [] }),
    /** For other travellers, who stand elsewhere. A way that begins at a place of its own stays. */
    startFrom: (other: MapPoint | undefined) => {
      const [left] = start.waypoints
      const [begin] = waypoints
      if (other && left && begin?.x === left.x && begin.y === left.y) draw(moveWaypoint(route, 0, snap(other)))
    },
    /** Asks first if a way would be lost. */
    close: () => {
      // A way that an earlier page left is no unsaved change of this one yet.
      if (edit.isBroughtBack) void edit.reload('Discard what you wrote?').then((isGone) => isGone && finish())
      else runWithContextGuard(finish)
    },
    /** For a way that has been handed on. */
    finish,
    /** The way was saved as it is: leaving it loses nothing. */
    keep: () => edit.setDraft(({ plan: last }) => ({ plan: last && { ...last, first: last.route, from } })),
    tap: (point: MapPoint) => {
      const view = camera.read()
      const onScreen = points.map((waypoint) => toScreen(view, waypoint))
      insert(point, placeInRoute(onScreen, toScreen(view, point)) - offset)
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
      setScale()
      tell('')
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

function squaresOf({ grid }: MapRecord, points: readonly MapPoint[]): readonly GridSquare[] {
  return grid ? points.flatMap((point) => gridSquareAt(grid, point) ?? []) : []
}

export type RoutePlanner = ReturnType<typeof useRoutePlanner>
export type DragStore = Store<DraggedHandle | undefined>
