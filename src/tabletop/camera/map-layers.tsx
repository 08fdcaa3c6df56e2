import { clsx } from 'clsx'
import {
  type ComponentPropsWithoutRef,
  createContext,
  type ReactNode,
  type RefObject,
  useCallback,
  useContext,
  useLayoutEffect,
  useRef,
} from 'react'
import type { MapPoint } from '#model/records/world/map-point.ts'
import { type Store, useOwnStore } from '#platform/store.ts'
import { type Size, shownSize } from './camera.ts'
import type { MapCameraControl } from './map-camera.ts'

/*
 * The two layers of a map. React draws what stands in them; while the map moves, only the layers' transforms change.
 */

/** How long the map has to stand still before lines and places are made exact again. */
export const restMs = 140

/** What is as large as the map: the picture, the grid, the fog, lines. It is moved and scaled as a whole. */
export function PictureLayer({ camera, children }: { camera: MapCameraControl; children: ReactNode }) {
  const layer = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const { current } = layer
    if (!current) return undefined
    let rest: ReturnType<typeof setTimeout> | undefined
    const settle = () => {
      // Without the hint, the browser draws the picture anew, as sharp as it can be at this size.
      current.style.willChange = ''
      // Lines are as thick as they say on screen: the layer's scale would thicken them.
      current.style.setProperty('--map-pixel', `${1 / camera.read().camera.scale}px`)
    }
    const follow = () => {
      const { camera: at, fitted } = camera.read()
      current.style.width = `${fitted.width}px`
      current.style.height = `${fitted.height}px`
      current.style.transform = `translate(${at.x}px, ${at.y}px) scale(${at.scale})`
    }
    follow()
    settle()
    const leave = camera.subscribe(() => {
      current.style.willChange = 'transform'
      follow()
      clearTimeout(rest)
      rest = setTimeout(settle, restMs)
    })
    return () => {
      clearTimeout(rest)
      leave()
    }
  }, [camera])
  return (
    <div ref={layer} className="map-layer">
      {children}
    </div>
  )
}

type Place = (picture: Size) => void

/** The size of the whole picture for which the places of what stands on it are written. */
const PlacedForContext = createContext<Store<Size> | undefined>(undefined)

/** While the map grows or shrinks by less than this, what stands on it is scaled with it instead of being placed. */
const mostStretch = 1.12

/** What stands on the map and keeps its size while the map is zoomed: tokens, pins, names. */
export function StandingLayer({ camera, children }: { camera: MapCameraControl; children: ReactNode }) {
  const layer = useRef<HTMLDivElement>(null)
  const placedFor = useOwnStore(() => shownSize(camera.read()))
  useLayoutEffect(() => {
    const { current } = layer
    if (!current) return undefined
    let rest: ReturnType<typeof setTimeout> | undefined
    const shift = () => {
      const view = camera.read()
      const [shown, placed] = [shownSize(view), placedFor.read()]
      const stretch = shown.width / placed.width
      current.style.transform = `translate(${view.camera.x}px, ${view.camera.y}px) scale(${stretch})`
      // Another map may be as wide, and not as high: no scale puts anything into its place there.
      const isSameShape = Math.abs(shown.height - placed.height * stretch) < 0.01
      return isSameShape ? stretch : Infinity
    }
    const settle = () => {
      const picture = shownSize(camera.read())
      const { width, height } = placedFor.read()
      if (picture.width !== width || picture.height !== height) placedFor.write(picture)
      shift()
    }
    settle()
    const leave = camera.subscribe(() => {
      const stretch = shift()
      clearTimeout(rest)
      if (stretch > mostStretch || stretch < 1 / mostStretch) settle()
      else if (stretch !== 1) rest = setTimeout(settle, restMs)
    })
    return () => {
      clearTimeout(rest)
      leave()
    }
  }, [camera, placedFor])
  return (
    <div ref={layer} className="map-standing">
      <PlacedForContext value={placedFor}>{children}</PlacedForContext>
    </div>
  )
}

/**
 * Inside a `StandingLayer`: writes where an element stands, and how large it is, for a picture of this size in pixels.
 * It runs after the element was drawn, and again when the map rests at another zoom or the element's own store changes.
 */
export function usePlace(place: Place, own?: Pick<Store<unknown>, 'subscribe'>): void {
  const placedFor = useContext(PlacedForContext)
  useLayoutEffect(() => {
    if (!placedFor) return undefined
    const write = () => place(placedFor.read())
    write()
    const leaves = [placedFor.subscribe(write), own?.subscribe(write)]
    return () => leaves.forEach((leave) => leave?.())
  }, [placedFor, place, own])
}

/** Puts the element that gets this ref on a point of the map. Its class says which part of it stands there. */
export function usePlaceAt<Kind extends HTMLElement>({ x, y }: MapPoint): RefObject<Kind | null> {
  const element = useRef<Kind>(null)
  const place = useCallback<Place>(
    ({ width, height }) => {
      if (element.current) element.current.style.translate = `${x * width}px ${y * height}px`
    },
    [x, y],
  )
  usePlace(place)
  return element
}

/** Something that stands on a point of the map. */
export function Standing({ at, className, ...rest }: ComponentPropsWithoutRef<'div'> & { at: MapPoint }) {
  return <div ref={usePlaceAt<HTMLDivElement>(at)} className={clsx('map-stand', className)} {...rest} />
}
