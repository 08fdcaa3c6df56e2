import { type PointerEvent, useEffect, useEffectEvent, useRef } from 'react'
import type { MapPoint } from '#model/records/world/map-point.ts'
import { pinch, type ScreenPoint } from '../camera/camera.ts'
import type { MapCameraControl } from '../camera/map-camera.ts'

/** Whoever takes a press from the map: the tools, or the pen of the private notes. */
export interface PressTaker {
  down: (point: MapPoint, tokenId: string | undefined, additive: boolean) => boolean
  move: (point: MapPoint) => void
  /** A mouse goes over the map without a press. */
  hover: (point: MapPoint) => void
  up: (point: MapPoint) => void
  cancel: () => void
}

interface MapPointerProps {
  camera: MapCameraControl
  taker: PressTaker
  /** A tap on the map itself that nobody took; beside the picture, the point lies outside 0 to 1. */
  onTap: (point: MapPoint) => void
}

/** A press that goes no farther than this is a tap. */
const tapReach = 6

export const tokenAt = (target: EventTarget | null) =>
  (target instanceof Element && target.closest<HTMLElement>('[data-map-token]')?.dataset.mapToken) || undefined

const at = ({ clientX: x, clientY: y }: PointerEvent): ScreenPoint => ({ x, y })

/**
 * Whose a press is: it belongs to whoever takes it, or else moves the map, for as long as it lasts. Nothing of this is
 * React's state, so that a moving finger draws nothing but what it moves.
 */
export function useMapPointer({ camera, taker, onTap }: MapPointerProps) {
  const panning = useRef(new Map<number, ScreenPoint>())
  const taken = useRef<number>(undefined)
  const start = useRef<ScreenPoint>({ x: 0, y: 0 })
  const hasMoved = useRef(false)

  const onPointerDown = (event: PointerEvent<HTMLElement>) => {
    if (event.button !== 0) return
    const point = camera.toMapPoint(event.clientX, event.clientY)
    // A second finger never draws: it begins a pinch.
    if (
      taken.current === undefined &&
      panning.current.size === 0 &&
      taker.down(point, tokenAt(event.target), event.shiftKey)
    ) {
      hasMoved.current = false
      taken.current = event.pointerId
      event.currentTarget.setPointerCapture(event.pointerId)
      return
    }
    if (taken.current !== undefined) return
    // The button keeps the pointer, so that its click still comes.
    const button = event.target instanceof Element ? event.target.closest('button') : null
    const holder = button && event.currentTarget.contains(button) ? button : event.currentTarget
    holder.setPointerCapture(event.pointerId)
    if (panning.current.size === 0) {
      start.current = at(event)
      hasMoved.current = false
    } else hasMoved.current = true
    panning.current.set(event.pointerId, at(event))
  }

  const onPointerMove = (event: PointerEvent<HTMLElement>) => {
    if (taken.current === event.pointerId) {
      hasMoved.current = true
      taker.move(camera.toMapPoint(event.clientX, event.clientY))
      return
    }
    const last = panning.current.get(event.pointerId)
    if (!last) {
      if (event.pointerType === 'mouse') taker.hover(camera.toMapPoint(event.clientX, event.clientY))
      return
    }
    const next = at(event)
    if (Math.hypot(next.x - start.current.x, next.y - start.current.y) > tapReach) hasMoved.current = true
    const before = Array.from(panning.current.values())
    panning.current.set(event.pointerId, next)
    if (before.length === 1) return camera.panBy(next.x - last.x, next.y - last.y)
    const after = Array.from(panning.current.values())
    const ratio = spread(after) / Math.max(1, spread(before))
    const { left = 0, top = 0 } = camera.element?.getBoundingClientRect() ?? {}
    const middle = (points: readonly ScreenPoint[]) => ({
      x: sum(points, ({ x }) => x) / points.length - left,
      y: sum(points, ({ y }) => y) / points.length - top,
    })
    return camera.move(pinch(camera.read().camera, ratio, middle(before), middle(after)))
  }

  const onPointerUp = (event: PointerEvent<HTMLElement>) => {
    if (taken.current === event.pointerId) {
      taken.current = undefined
      taker.up(camera.toMapPoint(event.clientX, event.clientY))
      return
    }
    const isTap = panning.current.size === 1 && panning.current.has(event.pointerId) && !hasMoved.current
    panning.current.delete(event.pointerId)
    const isOnButton = event.target instanceof Element && event.target.closest('button') !== null
    if (isTap && !isOnButton) onTap(camera.toFreePoint(event.clientX, event.clientY))
  }

  const onPointerCancel = (event: PointerEvent<HTMLElement>) => {
    panning.current.delete(event.pointerId)
    if (taken.current !== event.pointerId) return
    taken.current = undefined
    taker.cancel()
  }

  return {
    /** Whether the last press was a drag: its click then means nothing. */
    hasMoved: () => hasMoved.current,
    handlers: { onPointerDown, onPointerMove, onPointerUp, onPointerCancel },
  }
}

const sum = (points: readonly ScreenPoint[], part: (point: ScreenPoint) => number) =>
  points.reduce((total, point) => total + part(point), 0)

const spread = ([a, b]: readonly ScreenPoint[]) => (a && b ? Math.hypot(a.x - b.x, a.y - b.y) : 0)

/** The wheel zooms the map about the pointer. React's own listener can't keep the page from scrolling. */
export function useMapWheel(camera: MapCameraControl): void {
  const zoom = useEffectEvent((event: WheelEvent) => {
    event.preventDefault()
    const { left, top } = camera.element?.getBoundingClientRect() ?? { left: 0, top: 0 }
    camera.zoom(Math.exp(-0.002 * event.deltaY), { x: event.clientX - left, y: event.clientY - top })
  })
  useEffect(() => {
    const { element } = camera
    if (!element) return undefined
    const listen = (event: WheelEvent) => zoom(event)
    element.addEventListener('wheel', listen, { passive: false })
    return () => element.removeEventListener('wheel', listen)
  }, [camera])
}
