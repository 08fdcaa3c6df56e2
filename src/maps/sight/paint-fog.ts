import type { FogShape, FogState } from '#model/records/world/fog.ts'

/** Too short to be seen, in fractions of the picture. */
const hair = 1e-4

type Unnamed<Shape> = Shape extends FogShape ? Omit<Shape, 'id' | 'reveal'> : never
type FogArea = Unnamed<FogShape>

/** On a page or in a worker. */
type Brush = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D

/** Covers with the brush's own colour what the fog hides, and leaves the rest empty. */
export function paintFog(brush: Brush, width: number, height: number, fog: FogState): void {
  brush.clearRect(0, 0, width, height)
  paintExplored(brush, width, height, fog)
  brush.save()
  brush.globalCompositeOperation = 'source-out'
  // As the shapes: a pattern lies in fractions of the picture too.
  brush.scale(width, height)
  brush.fillRect(0, 0, 1, 1)
  brush.restore()
}

/**
 * Fills what players have explored, and leaves empty what the fog hides. Points are fractions of the picture, so a round
 * brush is as wide as the picture's proportions make it, as in the rules. Of a longer list of shapes, those that are
 * painted already can be left out.
 */
export function paintExplored(
  brush: Brush,
  width: number,
  height: number,
  { enabled, base, shapes }: FogState,
  painted = 0,
): void {
  brush.save()
  brush.scale(width, height)
  brush.strokeStyle = brush.fillStyle
  if (painted === 0 && (!enabled || base === 'revealed')) brush.fillRect(0, 0, 1, 1)
  for (const shape of enabled ? shapes.slice(painted) : []) {
    // Rooms side by side have soft edges, which add up to a whole: laid over each other, they would leave a dark line.
    brush.globalCompositeOperation = shape.reveal ? 'lighter' : 'destination-out'
    paintShape(brush, shape)
  }
  brush.restore()
}

/** Fills what a shape covers: the one place that says so for pictures, also while the DM still paints it. */
export function paintShape(brush: Brush, shape: FogArea): void {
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
      brush.lineCap = 'round'
      brush.lineJoin = 'round'
      // A tap is a dot, but Chromium and WebKit draw no line without length.
      if (first) brush.moveTo(first.x + hair, first.y)
      for (const { x, y } of shape.points) brush.lineTo(x, y)
      return brush.stroke()
    }
  }
}
