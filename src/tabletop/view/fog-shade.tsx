import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { paintFog } from '#maps/sight/paint-fog.ts'
import type { FogState } from '#model/records/world/fog.ts'
import { restMs } from '../camera/map-layers.tsx'
import type { MapCameraControl } from '../camera/map-camera.ts'

const longestSide = 2048

/** What players can't see, as the DM looks through it: painted once for each change, and moved with the picture. */
export function FogShade({ fog, ratio, camera }: { fog: FogState; ratio: number; camera: MapCameraControl }) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const zoom = useZoomLevel(camera)
  const width = Math.round(ratio >= 1 ? longestSide : longestSide * ratio)
  const height = Math.round(width / ratio)
  useLayoutEffect(() => {
    const { current } = canvas
    const brush = current?.getContext('2d')
    if (!current || !brush) return
    const colors = getComputedStyle(current)
    brush.fillStyle = colors.getPropertyValue('--color-bg')
    paintFog(brush, width, height, fog)
    // Struck through, like an empty line in the book; as finely from near as from afar.
    brush.save()
    brush.globalCompositeOperation = 'source-atop'
    brush.strokeStyle = colors.getPropertyValue('--color-fg')
    brush.globalAlpha = 0.22
    brush.lineWidth = 2 / zoom
    brush.beginPath()
    for (let x = -height; x < width; x += 28 / zoom) {
      brush.moveTo(x, height)
      brush.lineTo(x + height, 0)
    }
    brush.stroke()
    brush.restore()
  }, [fog, width, height, zoom])
  return <canvas ref={canvas} className="map-fog" width={width} height={height} aria-hidden />
}

/** How close the map is seen once it rests: 1, 2 or 4. */
function useZoomLevel(camera: MapCameraControl): number {
  const [level, setLevel] = useState(1)
  useEffect(() => {
    let rest: ReturnType<typeof setTimeout> | undefined
    const settle = () => setLevel(2 ** Math.min(2, Math.max(0, Math.round(Math.log2(camera.read().camera.scale)))))
    const follow = () => {
      clearTimeout(rest)
      rest = setTimeout(settle, restMs)
    }
    follow()
    const leave = camera.subscribe(follow)
    return () => {
      clearTimeout(rest)
      leave()
    }
  }, [camera])
  return level
}
