import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import type { MapCamera, MapPoint } from '#model/records/world/map-point.ts'
import { useOwnStore, useStored } from '#platform/store.ts'
import { afterResize, cameraFor, fitMapView, fitPointsInView, fittedSize, type MapViewState } from '../camera/camera.ts'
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
  /** Where the player's own token stands: wherever somebody looked last, it is in sight. */
  own: MapPoint | undefined
  /** The strip that says whose turn it is lies over the map's upper edge. */
  hasStrip: boolean
  scope: ViewScope
}

const saveAfterMs = 180

/** So near to the viewport's edge, in pixels, a token counts as out of sight. */
const edge = 24
/** What is told along the lower edge covers so much of the map. */
const footHeight = 140
const stripHeight = 80

/** In CSS pixels, A4 and Letter both hold so much. */
const paper = { width: 680, height: 900 }

function isSeen(view: MapViewState, point: MapPoint, top: number): boolean {
  const { width: right, height: bottom } = view.viewport
  return !fitPointsInView(view, [point], { left: 0, top, right, bottom }, 0)
}

/** Opens each map with the view that it should have, keeps it while the window changes, and remembers it. */
export function useMapCamera(props: MapCameraProps): {
  camera: MapCameraControl
  /** Before, the map lies anywhere. */
  isPlaced: boolean
} {
  const { mapId, ratio, asked, initialView, focus, own, hasStrip, scope } = props
  const top = hasStrip ? stripHeight : 0
  const [camera] = useState(createMapCamera)
  const [remembered] = useState(() => new Map(Object.entries(readMapViewMemory(scope).cameras)))
  const placedId = useOwnStore<string | undefined>(() => undefined)
  const placed = useRef<{ mapId: string; nonce: string | undefined }>(undefined)

  const remember = useEffectEvent(() => {
    if (!placed.current) return
    const { mapId: id, nonce = remembered.get(id)?.nonce } = placed.current
    const basis = camera.read().fitted.width
    const seen: RememberedCamera = { ...camera.currentView(), basis, ...(nonce !== undefined && { nonce }) }
    remembered.set(id, seen)
    rememberCamera(scope, id, seen)
  })

  const open = (view: MapViewState) => {
    const last = remembered.get(mapId)
    if (asked && asked.nonce !== last?.nonce) return cameraFor(view, asked.view)
    const wanted = last ?? initialView
    const first = wanted ? cameraFor(view, wanted) : fitMapView(view, own ?? focus)
    return withOwn({ ...view, camera: first }) ?? first
  }

  const withOwn = (view: MapViewState) => {
    const { width: right, height } = view.viewport
    return own && fitPointsInView(view, [own], { left: 0, top, right, bottom: height - footHeight }, 2 * edge)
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
    const next = { ...room, camera: isSame ? afterResize(before, viewport, fitted) : open(room) }
    // On a phone, the strip that says whose turn it is takes its room from the map. It must not cover half of a token.
    const isLost = isSame && own && isSeen(before, own, top) && !isSeen(next, own, top + edge)
    camera.write({ ...next, camera: (isLost && withOwn(next)) || next.camera })
    placed.current = { mapId, nonce: asked?.nonce }
    placedId.write(mapId)
  })

  useLayoutEffect(() => arrange(), [mapId, ratio, asked?.nonce])
  const last = useRef({ mapId, own, top })
  const followOwn = useEffectEvent(() => {
    const { current: before } = last
    last.current = { mapId, own, top }
    if (before.mapId !== mapId || placed.current?.mapId !== mapId || !own) return
    const view = camera.read()
    // A token can come after its player, and somebody else can move it away from where the player looks.
    const isLost = !before.own || (isSeen(view, before.own, before.top) && !isSeen(view, own, top))
    const next = isLost && withOwn(view)
    if (next) camera.move(next)
  })
  useEffect(() => followOwn(), [mapId, own?.x, own?.y, top])
  useLayoutEffect(() => {
    const sizes = new ResizeObserver(() => arrange())
    if (camera.element) sizes.observe(camera.element)
    return () => sizes.disconnect()
  }, [camera])

  const layOnPaper = useEffectEvent(() => {
    if (ratio === undefined) return
    const page = fittedSize(paper, ratio)
    camera.write({ camera: { x: 0, y: 0, scale: 1 }, viewport: page, fitted: page })
  })
  useEffect(() => {
    let seen: MapViewState | undefined
    const listening = new AbortController()
    const { signal } = listening
    const begin = () => {
      seen = camera.read()
      layOnPaper()
    }
    window.addEventListener('beforeprint', begin, { signal })
    window.addEventListener('afterprint', () => seen && camera.write(seen), { signal })
    return () => listening.abort()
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
