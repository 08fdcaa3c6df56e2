import { useLayoutEffect, useRef } from 'react'
import { paintFog } from '#maps/sight/paint-fog.ts'
import type { FogState } from '#model/records/world/fog.ts'

const longestSide = 2048

/** What players can't see, as the DM looks through it: painted once for each change, and moved with the picture. */
export function FogShade({ fog, ratio }: { fog: FogState; ratio: number }) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const width = Math.round(ratio >= 1 ? longestSide : longestSide * ratio)
  const height = Math.round(width / ratio)
  useLayoutEffect(() => {
    const { current } = canvas
    const brush = current?.getContext('2d')
    if (!current || !brush) return
    const colors = getComputedStyle(current)
    brush.fillStyle = colors.getPropertyValue('--color-bg').trim() || '#262320'
    paintFog(brush, width, height, fog)
    // Struck through, like an empty line in the book.
    brush.save()
    brush.globalCompositeOperation = 'source-atop'
    brush.strokeStyle = colors.getPropertyValue('--color-fg').trim() || '#efe6d2'
    brush.globalAlpha = 0.22
    brush.lineWidth = 2
    brush.beginPath()
    for (let x = -height; x < width; x += 28) {
      brush.moveTo(x, height)
      brush.lineTo(x + height, 0)
    }
    brush.stroke()
    brush.restore()
  }, [fog, width, height])
  return <canvas ref={canvas} className="map-fog" width={width} height={height} aria-hidden />
}
