/*
 * Draws the planned way, or the scale bar, over the map, with handles to change it. While a handle
 * is dragged, its index and point sit in the planner's drag store, which both the line and the
 * handles read, so they move together. The planner hears of the new point once, on release.
 * Indexes in that store count through the planner's `points`, ports included, and not through the
 * waypoints alone.
 */
import { Anchor } from 'lucide-react'
import { clsx } from 'clsx'
import { type PointerEvent, type ReactNode, useRef } from 'react'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { formatMiles } from '#model/rules/maps/measure.ts'
import { useStored } from '#platform/store.ts'
import type { MapCameraControl } from '../camera/map-camera.ts'
import { Standing, usePlaceAt } from '../camera/map-layers.tsx'
import { linePoints, PictureDrawing } from '../camera/picture-drawing.tsx'
import { waypointLabel } from './journey-words.ts'
import type { DragStore, RoutePlanner } from './use-route-planner.ts'
import { legTiles, voyagePointLabel } from './voyage-route.ts'
import './travel.css'

interface OnMapProps {
  planner: RoutePlanner
  camera: MapCameraControl
}

/** The way that is drawn, or the scale bar, as a line over the picture. */
export function RouteLine({ planner, camera }: OnMapProps) {
  const { scale, points: way, drag } = planner
  const dragged = useStored(drag)
  const resting: readonly MapPoint[] = scale ? [scale.a, scale.b] : way
  // The dragged point stands in for its resting one without changing the plan. `with` throws for
  // an index outside the list, so the index must belong to the list that is shown, scale ends or
  // way.
  const points = dragged ? resting.with(dragged.index, dragged.point) : resting
  if (points.length < 2) return null
  return (
    <PictureDrawing camera={camera}>
      {(picture) => {
        const line = linePoints(points, picture)
        // Both lines share the same points. SVG paints in document order, so the under line has to
        // come first.
        return (
          <>
            <polyline className="map-line map-line--under" points={line} />
            <polyline className={clsx('map-line', scale ? 'map-line--scale' : 'map-line--gold')} points={line} />
          </>
        )
      }}
    </PictureDrawing>
  )
}

interface HandlesProps extends OnMapProps {
  map: MapRecord
  table: CampaignTable
}

/** What the way is changed by: a handle on each waypoint, and the length of each leg. */
export function RouteHandles({ planner, camera, map, table }: HandlesProps) {
  const { isDrawing, scale, points, offset, legs, voyage, drag } = planner
  // Stays undefined without a voyage, and that is what makes the leg labels below show miles
  // instead of tiles.
  const tiles = voyage && legTiles(map, voyage.squares)
  const label = (index: number) => {
    const point = points[index]
    if (!point) return ''
    return voyage ? voyagePointLabel(table, map, point, index) : waypointLabel(table, point)
  }
  if (scale) {
    // Replaces one end and keeps the rest of the scale, its other end included.
    const move = (end: 'a' | 'b') => (point: MapPoint) => planner.setScale({ ...scale, [end]: point })
    const ends = { drag, camera, className: 'route-handle--scale' }
    return (
      <>
        <Handle {...ends} index={0} at={scale.a} label="Scale handle A" onMove={move('a')}>
          A
        </Handle>
        <Handle {...ends} index={1} at={scale.b} label="Scale handle B" onMove={move('b')}>
          B
        </Handle>
      </>
    )
  }
  if (!isDrawing) return null
  return (
    <>
      {points.slice(1).map((to, index) => {
        // `slice(1)` shifts the list by one, so `points[index]` is where the leg to `to` begins.
        // The label goes halfway: from x 0.2 to x 0.6 it stands at 0.4.
        const { x, y } = points[index] ?? to
        return (
          legs[index] !== undefined && (
            // oxlint-disable-next-line react/no-array-index-key -- a leg is known by its place
            <Standing key={index} at={{ x: (x + to.x) / 2, y: (y + to.y) / 2 }} className="route-length" aria-hidden>
              {tiles ? countOf(tiles[index] ?? 0, 'tile') : formatMiles(legs[index] ?? 0)}
            </Standing>
          )
        )
      })}
      {offset > 0 &&
        [points[0], points.at(-1)].map((port, end) => {
          // With an offset, the first and last points are ports. They get a plain mark instead of
          // a handle, so they can be neither dragged nor tapped away.
          const name = end === 0 ? `Start: ${label(0)}` : `Destination: ${label(points.length - 1)}`
          return (
            port && (
              <Standing key={name} at={port} className="route-handle route-handle--port" role="img" aria-label={name}>
                <span title={name}>
                  <Anchor className="ico" aria-hidden />
                </span>
              </Standing>
            )
          )
        })}
      {points.slice(offset, points.length - offset).map((point, place) => {
        // Two counts are in play. With an offset of 1 and the points port, a, b, port, the
        // waypoint a has place 0 and index 1. `planner.remove` and `planner.move` take the place;
        // the drag store, the label and the number shown take the index.
        const index = place + offset
        return (
          <Handle
            // oxlint-disable-next-line react/no-array-index-key -- a waypoint is known by its place
            key={index}
            index={index}
            at={point}
            drag={drag}
            camera={camera}
            className={point.locationId === undefined ? undefined : 'route-handle--place'}
            label={`Waypoint ${index + 1}: ${label(index)}. Tap to remove; drag to move.`}
            onTap={(beside) => {
              // A press outside the handle's own box is passed on as a tap on the map at that
              // point, and the waypoint stays.
              if (beside) return planner.tap(beside)
              planner.remove(place)
              // Removing a waypoint takes a handle away, and the focus could go with it. The map
              // gets it instead, so its keys go on working.
              camera.element?.focus({ preventScroll: true })
            }}
            onMove={(next) => planner.move(place, next)}
          >
            {index + 1}
          </Handle>
        )
      })}
    </>
  )
}

interface HandleProps {
  index: number
  at: MapPoint
  drag: DragStore
  camera: MapCameraControl
  label: string
  className?: string | undefined
  /** Beside it, browsers give it the finger's press, too: then it's told where that was. */
  onTap?: (beside?: MapPoint) => void
  onMove: (point: MapPoint) => void
  children: ReactNode
}

/** A press that leaves this circle is a drag. */
const stillness = 8

/**
 * A press runs through pointer down, move, up and then click. Down notes the centre, move decides
 * whether it is a drag, up reports the new point, and click reports a tap if there was no drag.
 */
function Handle({ index, at, drag, camera, label, className, onTap, onMove, children }: HandleProps) {
  const dragged = useStored(drag)
  // The store is shared by the handles, so the index tells whose drag it is.
  const place = usePlaceAt<HTMLButtonElement>(dragged?.index === index ? dragged.point : at)
  // A ref, since nothing drawn depends on it. It has to outlive pointer up, because the click that
  // follows asks whether the press was a drag.
  const press = useRef<{ x: number; y: number; isDrag: boolean; beside?: MapPoint | undefined }>(undefined)
  const point = ({ clientX, clientY }: PointerEvent) => camera.toMapPoint(clientX, clientY)
  return (
    <button
      ref={place}
      type="button"
      className={clsx('map-stand route-handle', className)}
      aria-label={label}
      title={label}
      onPointerDown={(event) => {
        if (event.button !== 0) return
        // The press is the handle's: the map stays where it is.
        event.stopPropagation()
        // Capture keeps the moves coming to this button when the pointer runs ahead of it.
        event.currentTarget.setPointerCapture(event.pointerId)
        const { left, top, width, height } = event.currentTarget.getBoundingClientRect()
        const [x, y] = [left + width / 2, top + height / 2]
        const isBeside = Math.abs(event.clientX - x) > width / 2 || Math.abs(event.clientY - y) > height / 2
        press.current = { x, y, isDrag: false, beside: isBeside ? point(event) : undefined }
      }}
      onPointerMove={(event) => {
        const { current } = press
        if (!current || !event.currentTarget.hasPointerCapture(event.pointerId)) return
        event.stopPropagation()
        // Measured from the handle's centre, not from where the press began. An offset of 6 by 6
        // is about 8.5 pixels and a drag; 6 by 5 is about 7.8 and still a tap. Once a drag, it
        // stays one, even if the pointer comes back.
        current.isDrag ||= Math.hypot(event.clientX - current.x, event.clientY - current.y) > stillness
        if (current.isDrag) drag.write({ index, point: point(event) })
      }}
      onPointerUp={(event) => {
        event.stopPropagation()
        // No stored point means that the press never became a drag, and the click deals with it.
        if (!drag.read()) return
        drag.write(undefined)
        onMove(point(event))
      }}
      onPointerCancel={() => {
        // A cancelled press reports nothing, so the waypoint goes back to where it was.
        press.current = undefined
        drag.write(undefined)
      }}
      onClick={({ detail }) => {
        const { current } = press
        // Forgotten at once, or a later press of Enter would be judged by this old one. Keyboard
        // clicks have a `detail` of 0.
        press.current = undefined
        // The tap that made the waypoint ends in a click on it. Keys press without a finger.
        if (current ? !current.isDrag : detail === 0) onTap?.(current?.beside)
      }}
    >
      <span aria-hidden>{children}</span>
    </button>
  )
}
