import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { paintFog, paintShape } from '#maps/sight/paint-fog.ts'
import type { FogState } from '#model/records/world/fog.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import { fogBeneath } from '#model/rules/maps/change-fog.ts'
import { restMs } from '../camera/map-layers.tsx'
import type { MapCameraControl } from '../camera/map-camera.ts'
import type { BrushStroke } from '../tools/brush-stroke.ts'
import type { Toolbox } from '../tools/toolbox.ts'

const longestSide = 2048

interface FogShadeProps {
  fog: FogState
  /** What is being painted shows at once, without React. */
  stroke: Toolbox['fog']['stroke']
  ratio: number
  camera: MapCameraControl
}

/** What players can't see, as the DM looks through it: painted once for each change, and moved with the picture. */
export function FogShade({ fog, stroke, ratio, camera }: FogShadeProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const zoom = useZoomLevel(camera)
  const width = Math.round(ratio >= 1 ? longestSide : longestSide * ratio)
  const height = Math.round(width / ratio)
  const shown = useSettledFog(fog)
  useLayoutEffect(() => {
    const { current } = canvas
    const brush = current?.getContext('2d')
    if (!current || !brush) return undefined
    const ground = struckGround(getComputedStyle(current), 28 / zoom)
    const pattern = brush.createPattern(ground, 'repeat')
    if (!pattern) return undefined
    // Fog is painted in fractions of the picture.
    pattern.setTransform(new DOMMatrix().scale(1 / width, 1 / height))
    brush.fillStyle = pattern
    const paint = (state: FogState) => paintFog(brush, width, height, state)
    paint(shown)
    let last: MapPoint | undefined
    let restore = 0
    const follow = () => {
      const painted = stroke.read()
      const next = painted?.points.at(-1)
      if (painted && next) {
        if (!last && !shown.enabled) paint(fogBeneath(shown, painted))
        paintSegment(brush, painted, last ?? next, next)
      }
      // A finished stroke is part of the fog now, which paints all anew; a dropped one has to go.
      else if (last) restore = requestAnimationFrame(() => paint(shown))
      last = next
    }
    const going = stroke.read()
    for (const point of going?.points ?? []) {
      if (going) paintSegment(brush, going, last ?? point, point)
      last = point
    }
    const leave = stroke.subscribe(follow)
    return () => {
      cancelAnimationFrame(restore)
      leave()
    }
  }, [shown, stroke, width, height, zoom])
  return <canvas ref={canvas} className="map-fog" width={width} height={height} aria-hidden />
}

/** Once stored, a change comes back as another object that says the same: nothing has to be painted for that. */
function useSettledFog(fog: FogState): FogState {
  const [settled, setSettled] = useState(fog)
  if (fog === settled || isSameFog(fog, settled)) return settled
  setSettled(fog)
  return fog
}

function isSameFog(a: FogState, b: FogState): boolean {
  return (
    a.enabled === b.enabled &&
    a.base === b.base &&
    a.shapes.length === b.shapes.length &&
    a.shapes.every(({ id }, index) => id === b.shapes[index]?.id)
  )
}

/** One square of what covers the map: struck through, like an empty line in the book. */
function struckGround(colors: CSSStyleDeclaration, side: number): HTMLCanvasElement {
  const square = document.createElement('canvas')
  square.width = square.height = side
  const brush = square.getContext('2d')
  if (!brush) return square
  brush.fillStyle = colors.getPropertyValue('--color-bg')
  brush.fillRect(0, 0, side, side)
  brush.strokeStyle = colors.getPropertyValue('--color-fg')
  brush.globalAlpha = 0.5
  brush.lineWidth = side / 14
  brush.beginPath()
  for (const x of [-side, 0, side]) {
    brush.moveTo(x - side, 2 * side)
    brush.lineTo(x + 2 * side, -side)
  }
  brush.stroke()
  return square
}

function paintSegment(
  brush: CanvasRenderingContext2D,
  { reveal, radius }: BrushStroke,
  from: MapPoint,
  to: MapPoint,
): void {
  const { width, height } = brush.canvas
  brush.save()
  brush.scale(width, height)
  brush.globalCompositeOperation = reveal ? 'destination-out' : 'source-over'
  brush.strokeStyle = brush.fillStyle
  paintShape(brush, { kind: 'brush', radius, points: [from, to] })
  brush.restore()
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
