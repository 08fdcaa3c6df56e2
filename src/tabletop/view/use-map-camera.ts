import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import type { MapCamera, MapPoint } from '#model/records/world/map-point.ts'
import { useOwnStore, useStored } from '#platform/store.ts'
import { afterResize, cameraFor, fitMapView, fittedSize, type MapViewState } from '../camera/camera.ts'
import { createMapCamera, type MapCameraControl } from '../camera/map-camera.ts'
import { readMapViewMemory, type RememberedCamera, rememberCamera, type ViewScope } from '../camera/view-memory.ts'

interface MapCameraProps {
  mapId: string
  /** The picture's width divided by its height, once that is known. */
  ratio: number | undefined
  /** A view that was asked for; it is shown once for each nonce. */
  asked: { nonce: string; view: MapCamera } | undefined
  /** The view that the DM chose for this map. */
  initialView: MapCamera | undefined
  /** What the first look is about: the party. */
  focus: MapPoint | undefined
  scope: ViewScope
}

const saveAfterMs = 180

/** Opens each map with the view that it should have, keeps it while the window changes, and remembers it. */
export function useMapCamera({ mapId, ratio, asked, initialView, focus, scope }: MapCameraProps): {
  camera: MapCameraControl
  /** Before, the map lies anywhere. */
  isPlaced: boolean
} {
  const [camera] = useState(createMapCamera)
  const [remembered] = useState(() => new Map(Object.entries(readMapViewMemory(scope).cameras)))
  const placedId = useOwnStore<string | undefined>(() => undefined)
  const placed = useRef<{ mapId: string; nonce: string | undefined }>(undefined)

  const remember = useEffectEvent(() => {
    if (!placed.current) return
    const seen: RememberedCamera = { ...camera.currentView(), basis: camera.read().fitted.width }
    remembered.set(placed.current.mapId, seen)
    rememberCamera(scope, placed.current.mapId, seen)
  })

  const open = (view: MapViewState) => {
    const wanted = asked?.view ?? remembered.get(mapId) ?? initialView
    return wanted ? cameraFor(view, wanted) : fitMapView(view, focus)
  }

  const arrange = useEffectEvent(() => {
    const { element } = camera
    if (!element || ratio === undefined) return
    const viewport = { width: element.clientWidth, height: element.clientHeight }
    if (viewport.width <= 1 || viewport.height <= 1) return
    const before = camera.read()
    const fitted = fittedSize(viewport, ratio)
    const isSame = placed.current?.mapId === mapId && placed.current.nonce === asked?.nonce
    if (placed.current && placed.current.mapId !== mapId) remember()
    const room = { camera: before.camera, viewport, fitted }
    camera.write({ ...room, camera: isSame ? afterResize(before, viewport, fitted) : open(room) })
    placed.current = { mapId, nonce: asked?.nonce }
    placedId.write(mapId)
  })

  useLayoutEffect(() => arrange(), [mapId, ratio, asked?.nonce])
  useLayoutEffect(() => {
    const sizes = new ResizeObserver(() => arrange())
    if (camera.element) sizes.observe(camera.element)
    return () => sizes.disconnect()
  }, [camera])

  useEffect(() => {
    let wait: ReturnType<typeof setTimeout> | undefined
    const leave = camera.subscribe(() => {
      clearTimeout(wait)
      wait = setTimeout(() => remember(), saveAfterMs)
    })
    const save = () => remember()
    window.addEventListener('pagehide', save)
    return () => {
      leave()
      clearTimeout(wait)
      window.removeEventListener('pagehide', save)
      save()
    }
  }, [camera])

  return { camera, isPlaced: useStored(placedId) === mapId && ratio !== undefined }
}
