import {
  type DragEvent,
  type MouseEvent as ReactMouseEvent,
  type PointerEvent,
  useEffect,
  useEffectEvent,
  useRef,
} from 'react'
import { clamp } from '#model/base/clamp.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import { pinch, type ScreenPoint, tapReach } from '../camera/camera.ts'
import type { MapCameraControl } from '../camera/map-camera.ts'
import { isPageEnlarged } from '../frame/tool-layout.ts'

/** Whoever takes a press from the map: the tools, or the pen of the private notes. */
export interface PressTaker {
  down: (point: MapPoint, tokenId: string | undefined, additive: boolean) => boolean
  move: (point: MapPoint) => void
  /** A mouse goes over the map without a press. */
  hover: (point: MapPoint) => void
  up: (point: MapPoint) => void
  /** The press counts for nothing. */
  drop: () => void
  /** The same for a second finger, which may come too late: then the press goes on, and this says no. */
  makeWay: (isEarly: boolean) => boolean
}

/** What a finger opens that rests on the map, and that it can go on to choose from without leaving the glass. */
export interface HoldTaker {
  mayOpen: () => boolean
  /** Told while the finger rests where it came down, and again with nothing when it doesn't any more. */
  waits: (place: ScreenPoint | undefined) => void
  open: (place: ScreenPoint, tokenId: string | undefined) => void
  move: (place: ScreenPoint) => void
  /** Without a place, the system took the finger away. */
  release: (place?: ScreenPoint) => void
}

interface MapPointerProps {
  /** A token is about to be set down. */
  isPlacing: boolean
  camera: MapCameraControl
  taker: PressTaker
  hold: HoldTaker
  /** A tap on the map itself that nobody took; beside the picture, the point lies outside 0 to 1. */
  onTap: (point: MapPoint) => void
  onMenu: (at: ScreenPoint, tokenId: string | undefined) => void
}

/** A finger that rests as long opens what can be done there. */
const holdMs = 500
const touchEchoMs = 1500
/** What on the map has a click of its own. */
const pressable = 'button, a'
/** Two fingers never come at once: so far may the first one draw until the second turns its press into a pinch. */
const pinchReach = 24

export const tokenAt = (target: EventTarget | null) =>
  (target instanceof Element && target.closest<HTMLElement>('[data-map-token]')?.dataset.mapToken) || undefined

/**
 * What a press is meant for. Where squares are small, the room that a token has for fingers lies over its neighbours: of
 * them, the one counts that is seen there, else the nearest. While a token is set down, it's the free square instead.
 */
function partAt(
  { target, clientX: x, clientY: y }: Pick<MouseEvent, 'target' | 'clientX' | 'clientY'>,
  isPlacing = false,
) {
  if (!(target instanceof Element)) return null
  if (!target.closest('.map-token')) return target
  const under = document.elementsFromPoint(x, y)
  const farFrom = (part: Element) => {
    const { left, right, top, bottom } = part.getBoundingClientRect()
    return Math.hypot((left + right) / 2 - x, (top + bottom) / 2 - y)
  }
  const [nearest = target] = under
    .filter((part) => part.matches('.map-token'))
    .toSorted((a, b) => farFrom(a) - farFrom(b))
  return under.find((part) => part.closest('.map-token-face')) ?? (isPlacing ? null : nearest)
}

const at = ({ clientX: x, clientY: y }: Pick<MouseEvent, 'clientX' | 'clientY'>): ScreenPoint => ({ x, y })

/**
 * Whose a press is: it belongs to whoever takes it, or else moves the map, for as long as it lasts. Nothing of this is
 * React's state, so that a moving finger draws nothing but what it moves.
 */
export function useMapPointer({ isPlacing, camera, taker, hold, onTap, onMenu }: MapPointerProps) {
  const panning = useRef(new Map<number, ScreenPoint>())
  const taken = useRef<number>(undefined)
  const start = useRef<ScreenPoint>({ x: 0, y: 0 })
  /** The map's own place while fingers are on it: to ask for it after each move would have the page laid out again. */
  const corner = useRef<ScreenPoint>({ x: 0, y: 0 })
  /** Where the pointer is whose press was taken. */
  const last = useRef<ScreenPoint>({ x: 0, y: 0 })
  const hasMoved = useRef(false)
  /** Where two fingers were when the map last followed them. */
  const pinched = useRef<readonly ScreenPoint[]>(undefined)
  const resting = useRef<{ id: number; tokenId: string | undefined; timer: ReturnType<typeof setTimeout> }>(undefined)
  /** Where a tap ended: it counts with its click, which otherwise would press what the tap just opened. */
  const tapped = useRef<MapPoint>(undefined)
  /** The finger that opened something and chooses there. */
  const holding = useRef<number>(undefined)

  const lastTouch = useRef(-touchEchoMs)
  /** What had the focus as the press began. */
  const focused = useRef<Element | null>(null)

  const stopResting = () => {
    if (!resting.current) return
    clearTimeout(resting.current.timer)
    resting.current = undefined
    hold.waits(undefined)
  }
  /** What has been pressed so far counts for nothing, and neither does its end. */
  const dropPress = () => {
    if (taken.current !== undefined) taker.drop()
    taken.current = undefined
    panning.current.clear()
    hasMoved.current = true
  }
  const openHeld = (id: number, tokenId: string | undefined) => {
    stopResting()
    dropPress()
    holding.current = id
    hold.open(start.current, tokenId)
  }
  const rest = (event: PointerEvent) => {
    const isAlone = resting.current === undefined && panning.current.size + (taken.current === undefined ? 0 : 1) === 1
    stopResting()
    if (event.pointerType === 'mouse' || !isAlone || !hold.mayOpen()) return
    const [id, tokenId] = [event.pointerId, tokenAt(partAt(event))]
    resting.current = { id, tokenId, timer: setTimeout(() => openHeld(id, tokenId), holdMs) }
    hold.waits(at(event))
  }

  /** Each finger tells of its own move, and then the touch of both: the map follows them once. */
  const followPinch = () => {
    const before = pinched.current
    pinched.current = undefined
    if (!before) return
    const after = Array.from(panning.current.values())
    const ratio = spread(after) / Math.max(1, spread(before))
    const middle = (points: readonly ScreenPoint[]) => ({
      x: sum(points, ({ x }) => x) / points.length - corner.current.x,
      y: sum(points, ({ y }) => y) / points.length - corner.current.y,
    })
    camera.move(pinch(camera.read().camera, ratio, middle(before), middle(after)))
  }

  const isNear = (place: ScreenPoint, reach: number) =>
    Math.hypot(place.x - start.current.x, place.y - start.current.y) <= reach

  const onPointerDown = (event: PointerEvent<HTMLElement>) => {
    if (event.button !== 0 || holding.current !== undefined) return
    tapped.current = undefined
    focused.current = document.activeElement
    if (event.pointerType !== 'mouse') lastTouch.current = performance.now()
    begin(event)
    rest(event)
  }

  const begin = (event: PointerEvent<HTMLElement>) => {
    const point = camera.toMapPoint(event.clientX, event.clientY)
    const part = partAt(event, isPlacing)
    // A second finger never draws: it begins a pinch.
    if (taken.current === undefined && panning.current.size === 0 && taker.down(point, tokenAt(part), event.shiftKey)) {
      hasMoved.current = false
      taken.current = event.pointerId
      start.current = last.current = at(event)
      event.currentTarget.setPointerCapture(event.pointerId)
      return
    }
    if (taken.current !== undefined) {
      if (event.pointerType !== 'touch' || !taker.makeWay(isNear(last.current, pinchReach))) return
      panning.current.set(taken.current, last.current)
      taken.current = undefined
    }
    // What is pressed keeps the pointer, so that its click still comes.
    const pressed = part?.closest(pressable)
    const holder = pressed && event.currentTarget.contains(pressed) ? pressed : event.currentTarget
    holder.setPointerCapture(event.pointerId)
    if (panning.current.size === 0) {
      start.current = at(event)
      hasMoved.current = false
    } else hasMoved.current = true
    followPinch()
    corner.current = camera.element?.getBoundingClientRect() ?? { x: 0, y: 0 }
    panning.current.set(event.pointerId, at(event))
  }

  const onPointerMove = (event: PointerEvent<HTMLElement>) => {
    if (holding.current === event.pointerId) return hold.move(at(event))
    if (resting.current?.id === event.pointerId && !isNear(at(event), tapReach)) stopResting()
    if (taken.current === event.pointerId) {
      hasMoved.current = true
      last.current = at(event)
      taker.move(camera.toMapPoint(event.clientX, event.clientY))
      return
    }
    const before = panning.current.get(event.pointerId)
    if (!before) {
      if (event.pointerType === 'mouse') taker.hover(camera.toMapPoint(event.clientX, event.clientY))
      return
    }
    const next = at(event)
    if (!isNear(next, tapReach)) hasMoved.current = true
    const places = Array.from(panning.current.values())
    panning.current.set(event.pointerId, next)
    if (places.length === 1) return camera.panBy(next.x - before.x, next.y - before.y)
    pinched.current ??= places
  }

  const onPointerUp = (event: PointerEvent<HTMLElement>) => {
    if (resting.current?.id === event.pointerId) stopResting()
    if (holding.current === event.pointerId) {
      holding.current = undefined
      return hold.release(at(event))
    }
    if (taken.current === event.pointerId) {
      taken.current = undefined
      taker.up(camera.toMapPoint(event.clientX, event.clientY))
      return
    }
    followPinch()
    const isTap = panning.current.size === 1 && panning.current.has(event.pointerId) && !hasMoved.current
    panning.current.delete(event.pointerId)
    const isPress = event.target instanceof Element && event.target.closest(pressable) !== null
    if (isTap && !isPress) tapped.current = camera.toFreePoint(event.clientX, event.clientY)
  }

  const onClick = () => {
    const { current } = tapped
    tapped.current = undefined
    if (current) onTap(current)
  }

  const onPointerCancel = (event: PointerEvent<HTMLElement>) => {
    if (resting.current?.id === event.pointerId) stopResting()
    if (holding.current === event.pointerId) {
      holding.current = undefined
      hold.release()
    }
    followPinch()
    panning.current.delete(event.pointerId)
    if (taken.current !== event.pointerId) return
    taken.current = undefined
    taker.drop()
  }

  const wasTouched = () => performance.now() - lastTouch.current < touchEchoMs
  useEffect(() => {
    const heard = new AbortController()
    const options = { capture: true, signal: heard.signal }
    const keepOnMap = (event: MouseEvent) => {
      if (!wasTouched() || event.detail === 0 || camera.element?.contains(event.target as Node)) return
      event.preventDefault()
      event.stopPropagation()
    }
    window.addEventListener('pointerdown', () => (lastTouch.current = -touchEchoMs), options)
    // Browsers send them after a tap, to whatever lies there by then: they would press what the tap just opened.
    for (const type of ['mousedown', 'click'] as const) window.addEventListener(type, keepOnMap, options)
    return () => heard.abort()
  }, [camera])

  return {
    /** Whether a click was meant: one that ends a drag wasn't, and one from the keyboard always is. */
    isClick: ({ detail }: Pick<MouseEvent, 'detail'>) => detail === 0 || !hasMoved.current,
    handlers: {
      onPointerDown,
      onPointerMove,
      onTouchMove: followPinch,
      onPointerUp,
      onPointerCancel,
      onClick,
      /** After a tap, browsers send it late: the map would take the focus from the field that the tap asked for. */
      onMouseDown: (event: ReactMouseEvent) => {
        const { activeElement, body } = document
        if (wasTouched() && activeElement !== body && activeElement !== focused.current) event.preventDefault()
      },
      onContextMenu: (event: ReactMouseEvent) => {
        event.preventDefault()
        // Touch browsers send this for a finger that rests, too.
        if (wasTouched()) return
        // On a Mac, Ctrl and a click begin as any press: the fog brush would uncover what lies below the menu.
        dropPress()
        onMenu(at(event), tokenAt(partAt(event)))
      },
      // A mouse moves the figure, not its portrait out of the window.
      onDragStart: (event: DragEvent) => event.preventDefault(),
    },
  }
}

const sum = (points: readonly ScreenPoint[], part: (point: ScreenPoint) => number) =>
  points.reduce((total, point) => total + part(point), 0)

const spread = ([a, b]: readonly ScreenPoint[]) => (a && b ? Math.hypot(a.x - b.x, a.y - b.y) : 0)

/** Two fingers on a trackpad, which other browsers tell as a wheel. Left alone, Safari magnifies the whole page. */
interface TrackpadPinch extends MouseEvent {
  /** Since they began. */
  scale: number
}

/** What two fingers on a trackpad spread by comes as small steps of a wheel, with Ctrl; a real wheel's notch is larger. */
function wheelFactor({ deltaY, ctrlKey }: WheelEvent): number {
  return Math.exp(ctrlKey ? clamp(-0.01 * deltaY, -0.2, 0.2) : -0.002 * deltaY)
}

/**
 * The wheel zooms the map about the pointer. React's own listener can't keep the page from scrolling, nor the browser from
 * taking a quick finger for a throw: it would swallow the tap after it.
 */
export function useMapWheel(camera: MapCameraControl): void {
  const zoom = useEffectEvent((event: MouseEvent, factor: number) => {
    event.preventDefault()
    const { left, top } = camera.element?.getBoundingClientRect() ?? { left: 0, top: 0 }
    camera.zoom(factor, { x: event.clientX - left, y: event.clientY - top })
  })
  useEffect(() => {
    const { element } = camera
    if (!element) return undefined
    const heard = new AbortController()
    const options = { passive: false, signal: heard.signal }
    element.addEventListener('wheel', (event) => zoom(event, wheelFactor(event)), options)
    let scaleBefore = 1
    const pinch = (event: Event) => {
      const { scale } = event as TrackpadPinch
      const factor = event.type === 'gesturestart' ? 1 : scale / scaleBefore
      scaleBefore = scale
      // An iPhone's fingers are pointers already.
      if (navigator.maxTouchPoints === 0 && !isPageEnlarged()) zoom(event as TrackpadPinch, factor)
    }
    for (const kind of ['gesturestart', 'gesturechange']) element.addEventListener(kind, pinch, options)
    element.addEventListener(
      'touchmove',
      (event) => {
        // Where nothing but map is left of an enlarged page, two fingers have to lead back from there.
        const isOurs = event.touches.length === 1 || !isPageEnlarged()
        if (isOurs && event.cancelable) event.preventDefault()
      },
      options,
    )
    return () => heard.abort()
  }, [camera])
}
