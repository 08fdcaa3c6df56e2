import type { RefCallback } from 'react'
import type { MapCamera, MapPoint } from '#model/records/world/map-point.ts'
import { createStore, type Store } from '#platform/store.ts'
import {
  centreOn,
  currentView,
  fit,
  fromScreen,
  insidePicture,
  type MapViewState,
  type ScreenPoint,
  type ViewportCamera,
  zoomAbout,
} from './camera.ts'

/**
 * What is seen of the map. It changes with every move of a finger, so React has no part in it: the layers listen and
 * move their elements themselves.
 */
export interface MapCameraControl extends Store<MapViewState> {
  /** The element that the map is seen through; it takes `attach` as its ref. */
  readonly element: HTMLElement | null
  attach: RefCallback<HTMLElement>
  move: (camera: ViewportCamera) => void
  panBy: (dx: number, dy: number) => void
  /** By a factor, about a place of the viewport, or its middle. */
  zoom: (factor: number, at?: ScreenPoint) => void
  fit: () => void
  centreOn: (point: MapPoint, scale?: number) => void
  /** Moves the map as far as it takes to see something that stands on it, such as what the Tab key came to. */
  reveal: (standing: Element) => void
  currentView: () => MapCamera
  /** The point of the map under a place in the window, as pointer events tell it. */
  toMapPoint: (clientX: number, clientY: number) => MapPoint
  /** The same without a limit: beside the picture it lies outside 0 to 1. */
  toFreePoint: (clientX: number, clientY: number) => MapPoint
  /** The point in the middle of what is seen, for whoever works by keyboard. */
  centre: () => MapPoint
}

const unmeasured: MapViewState = {
  camera: { x: 0, y: 0, scale: 1 },
  viewport: { width: 1, height: 1 },
  fitted: { width: 1, height: 1 },
}

/** What is brought into sight doesn't stick to the edge. */
const margin = 24

export function createMapCamera(): MapCameraControl {
  const store = createStore(unmeasured)
  const move = (camera: ViewportCamera) => store.write({ ...store.read(), camera })
  let element: HTMLElement | null = null
  const toFreePoint = (clientX: number, clientY: number) => {
    const { left, top } = element?.getBoundingClientRect() ?? { left: 0, top: 0 }
    return fromScreen(store.read(), { x: clientX - left, y: clientY - top })
  }
  return {
    ...store,
    get element() {
      return element
    },
    attach: (next) => {
      element = next
    },
    move,
    panBy: (dx, dy) => {
      const { camera } = store.read()
      move({ ...camera, x: camera.x + dx, y: camera.y + dy })
    },
    zoom: (factor, at) => move(zoomAbout(store.read(), factor, at)),
    fit: () => move(fit(store.read())),
    centreOn: (point, scale) => move(centreOn(store.read(), point, scale)),
    reveal: (standing) => {
      if (!element || standing === element) return
      const [room, box] = [element.getBoundingClientRect(), standing.getBoundingClientRect()]
      const along = (from: number, to: number, start: number, end: number) =>
        Math.max(0, from + margin - start) - Math.max(0, end + margin - to)
      const dx = along(room.left, room.right, box.left, box.right)
      const dy = along(room.top, room.bottom, box.top, box.bottom)
      const { camera } = store.read()
      if (dx || dy) move({ ...camera, x: camera.x + dx, y: camera.y + dy })
    },
    currentView: () => currentView(store.read()),
    toFreePoint,
    toMapPoint: (clientX, clientY) => insidePicture(toFreePoint(clientX, clientY)),
    centre: () => {
      const { x, y } = currentView(store.read())
      return insidePicture({ x, y })
    },
  }
}
