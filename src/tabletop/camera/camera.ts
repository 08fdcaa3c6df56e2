import { clamp } from '#model/base/clamp.ts'
import type { MapCamera, MapPoint } from '#model/records/world/map-point.ts'

/*
 * How a map lies on the screen. Points of the map are fractions of its picture; all else is in pixels from the
 * viewport's top left corner.
 */

export interface Size {
  readonly width: number
  readonly height: number
}

export interface ScreenPoint {
  readonly x: number
  readonly y: number
}

/** Where the picture's top left corner lies, and how large the picture is beside its fitted size. */
export interface ViewportCamera extends ScreenPoint {
  readonly scale: number
}

export interface MapViewState {
  readonly camera: ViewportCamera
  /** The room for the map; one pixel each way until it has been measured. */
  readonly viewport: Size
  /** The whole picture as large as it fits into the viewport. */
  readonly fitted: Size
}

/** A press that goes no farther than this is a tap: hands tremble. */
export const tapReach = 6

export const [minScale, maxScale] = [0.5, 8]

const clampScale = (scale: number) => clamp(scale, minScale, maxScale)

export function fittedSize(viewport: Size, ratio: number): Size {
  const width = Math.min(viewport.width, viewport.height * ratio)
  return { width, height: width / ratio }
}

/** The size of the whole picture on screen. */
export function shownSize({ camera, fitted }: MapViewState): Size {
  return { width: fitted.width * camera.scale, height: fitted.height * camera.scale }
}

export function toScreen(view: MapViewState, { x, y }: MapPoint): ScreenPoint {
  const { width, height } = shownSize(view)
  return { x: view.camera.x + x * width, y: view.camera.y + y * height }
}

/** The point of the picture under a place on screen; beside the picture, it lies outside 0 to 1. */
export function fromScreen(view: MapViewState, { x, y }: ScreenPoint): MapPoint {
  const { width, height } = shownSize(view)
  return { x: (x - view.camera.x) / width, y: (y - view.camera.y) / height }
}

export function insidePicture({ x, y }: MapPoint): MapPoint {
  return { x: clamp(x, 0, 1), y: clamp(y, 0, 1) }
}

const middleOf = ({ width, height }: Size): ScreenPoint => ({ x: width / 2, y: height / 2 })

/** The whole picture in the middle. */
export function fit({ viewport, fitted }: MapViewState): ViewportCamera {
  return { x: (viewport.width - fitted.width) / 2, y: (viewport.height - fitted.height) / 2, scale: 1 }
}

/** What lies under a place on screen stays there. */
export function zoomAbout(view: MapViewState, factor: number, at = middleOf(view.viewport)): ViewportCamera {
  return pinch(view.camera, factor, at, at)
}

/** What lay under the fingers' middle follows it, while they spread or close. */
export function pinch({ x, y, scale }: ViewportCamera, ratio: number, from: ScreenPoint, to: ScreenPoint) {
  const next = clampScale(scale * ratio)
  const grown = next / scale
  return { x: to.x - (from.x - x) * grown, y: to.y - (from.y - y) * grown, scale: next }
}

/** Puts a point of the picture into the middle, or to another place on screen. */
export function centreOn(
  { camera, fitted, viewport }: MapViewState,
  point: MapPoint,
  scale = camera.scale,
  middle = middleOf(viewport),
): ViewportCamera {
  const next = clampScale(scale)
  return { x: middle.x - point.x * fitted.width * next, y: middle.y - point.y * fitted.height * next, scale: next }
}

/** What is seen now, as it can be kept and shared. */
export function currentView(view: MapViewState): MapCamera {
  const { x, y } = fromScreen(view, middleOf(view.viewport))
  return { x: clamp(x, -5, 5), y: clamp(y, -5, 5), zoom: view.camera.scale }
}

/** A view that was kept; with `basis`, the width of the fitted picture then, its size on screen stays the same. */
export function cameraFor(view: MapViewState, { x, y, zoom, basis }: MapCamera & { basis?: number | undefined }) {
  return centreOn(view, { x, y }, (zoom * (basis ?? view.fitted.width)) / view.fitted.width)
}

/** The window has another size: the same point stays in the middle, and the picture as large as it was. */
export function afterResize(before: MapViewState, viewport: Size, fitted: Size): ViewportCamera {
  const middle = fromScreen(before, middleOf(before.viewport))
  const scale = (before.camera.scale * before.fitted.width) / fitted.width
  return centreOn({ camera: before.camera, viewport, fitted }, middle, scale)
}

/** The first look at a map: all of it, or a part around the focus where it would leave most of the screen empty. */
export function fitMapView({ viewport, fitted }: MapViewState, focus?: MapPoint): ViewportCamera {
  const cover = Math.min(maxScale, Math.max(viewport.width / fitted.width, viewport.height / fitted.height))
  const scale = cover <= 1.4 ? 1 : Math.min(2, cover)
  const along = (room: number, length: number, at: number | undefined) =>
    length <= room || at === undefined ? (room - length) / 2 : clamp(room / 2 - at * length, room - length, 0)
  return {
    x: along(viewport.width, fitted.width * scale, focus?.x),
    y: along(viewport.height, fitted.height * scale, focus?.y),
    scale,
  }
}

export interface Room {
  readonly left: number
  readonly top: number
  readonly right: number
  readonly bottom: number
}

/** Brings points into the part of the viewport that nothing covers; nothing, if they are there already. */
export function fitPointsInView(
  view: MapViewState,
  points: readonly MapPoint[],
  room: Room,
  margin = 28,
): ViewportCamera | undefined {
  const size = { width: room.right - room.left, height: room.bottom - room.top }
  if (points.length === 0 || size.width < 40 || size.height < 40) return undefined
  const isSeen = (point: MapPoint) => {
    const { x, y } = toScreen(view, point)
    const [dx, dy] = [Math.min(x - room.left, room.right - x), Math.min(y - room.top, room.bottom - y)]
    return Math.min(dx, dy) >= margin / 2
  }
  return points.every(isSeen) ? undefined : framePoints(view, points, room, margin, view.camera.scale)
}

/** In pixels, as `travel.css` has it: in a small window it leaves as much of the map as it can. */
const panelWidth = (width: number) => clamp(width - 384, 336, 432)

/** Brings points into sight beside an open panel; nothing, if they are there already. */
export function fitBesidePanel(view: MapViewState, points: readonly MapPoint[], isPhone: boolean) {
  const { width, height } = view.viewport
  // On a phone, a panel takes the lower half, and there is little left to draw on.
  const free = isPhone ? { right: width, bottom: height * 0.45 } : { right: width - panelWidth(width), bottom: height }
  return fitPointsInView(view, points, { left: 0, top: 0, ...free }, isPhone ? undefined : 44)
}

/** Puts points into the middle of a part of the viewport, as large as they fit there, but no larger than `mostScale`. */
export function framePoints(
  view: MapViewState,
  points: readonly MapPoint[],
  room: Room,
  margin: number,
  mostScale: number,
): ViewportCamera {
  const { fitted } = view
  const [xs, ys] = [points.map(({ x }) => x), points.map(({ y }) => y)]
  const [left, right, top, bottom] = [Math.min(...xs), Math.max(...xs), Math.min(...ys), Math.max(...ys)]
  const along = (space: number, length: number) => (length > 0 ? (space - 2 * margin) / length : Infinity)
  const scale = Math.min(
    mostScale,
    along(room.right - room.left, (right - left) * fitted.width),
    along(room.bottom - room.top, (bottom - top) * fitted.height),
  )
  const middle = { x: (room.left + room.right) / 2, y: (room.top + room.bottom) / 2 }
  return centreOn(view, { x: (left + right) / 2, y: (top + bottom) / 2 }, scale, middle)
}
