import type { FogShape, FogState } from '#model/records/world/fog.ts'

/** On a page or in a worker. */
type Brush = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D

/**
 * Covers with the brush's own colour what the fog hides, and leaves the rest empty. Points are fractions of the picture,
 * so a round brush is as wide as the picture's proportions make it, as in the rules.
 */
export function paintFog(brush: Brush, width: number, height: number, { enabled, base, shapes }: FogState): void {
  const { fillStyle } = brush
  brush.save()
  brush.clearRect(0, 0, width, height)
  brush.scale(width, height)
  brush.strokeStyle = fillStyle
  brush.lineCap = 'round'
  brush.lineJoin = 'round'
  if (enabled && base === 'concealed') brush.fillRect(0, 0, 1, 1)
  for (const shape of enabled ? shapes : []) {
    brush.globalCompositeOperation = shape.reveal ? 'destination-out' : 'source-over'
    paintShape(brush, shape)
  }
  brush.restore()
}

function paintShape(brush: Brush, shape: FogShape): void {
  brush.beginPath()
  switch (shape.kind) {
    case 'rectangle': {
      const { a, b } = shape
      brush.rect(Math.min(a.x, b.x), Math.min(a.y, b.y), Math.abs(a.x - b.x), Math.abs(a.y - b.y))
      return brush.fill()
    }
    case 'ellipse': {
      const { a, b } = shape
      brush.ellipse(
        (a.x + b.x) / 2,
        (a.y + b.y) / 2,
        Math.abs(a.x - b.x) / 2,
        Math.abs(a.y - b.y) / 2,
        0,
        0,
        Math.PI * 2,
      )
      return brush.fill()
    }
    case 'polygon':
      for (const { x, y } of shape.points) brush.lineTo(x, y)
      // Where the outline crosses itself, the rules leave a hole.
      return brush.fill('evenodd')
    case 'brush': {
      const [first] = shape.points
      brush.lineWidth = shape.radius * 2
      for (const { x, y } of shape.points) brush.lineTo(x, y)
      // A single point is a dot: without a second one, nothing would be drawn.
      if (first && shape.points.length === 1) brush.lineTo(first.x, first.y)
      return brush.stroke()
    }
  }
}
