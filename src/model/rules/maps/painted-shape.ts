import type { FogShape } from '../../records/world/fog.ts'
import type { MapPoint } from '../../records/world/map-point.ts'
import { fogShapeBox } from './fog.ts'
import { distance, slack } from './distance.ts'
import { type Box, boxAround, segmentDistance, sideOf } from './geometry.ts'
import { cornersOf } from './merge-rectilinear.ts'

/** How far roundings can reach. */
const hair = 2e-9

/** What may still be spent on looking at cells and lines. */
export interface Budget {
  left: number
}

/** A line of a polygon or a brush stroke. */
interface Line {
  a: MapPoint
  b: MapPoint
  box: Box
  /** How far beyond a polygon's edge a point still counts as on it. */
  slack: number
}

/** A shape made ready to be held against cells. What it tells of a cell is certain; near a border it tells nothing. */
export class PaintedShape {
  readonly shape: FogShape
  readonly reveal: boolean
  readonly box: Box
  /** The box of all points that can count as inside. */
  readonly reach: Box
  readonly #lines: readonly Line[]
  readonly #budget: Budget

  constructor(shape: FogShape, budget: Budget) {
    this.shape = shape
    this.reveal = shape.reveal
    this.#budget = budget
    this.#lines = linesOf(shape)
    this.box = fogShapeBox(shape)
    this.reach = grown(
      this.box,
      shape.kind === 'polygon' ? slack + Math.max(...this.#lines.map((line) => line.slack)) : hair,
    )
  }

  /** Whether no point of a cell is in the shape. */
  misses(cell: Box): boolean {
    this.#budget.left -= 1
    if (!overlaps(this.reach, cell)) return true
    const { shape } = this
    switch (shape.kind) {
      case 'rectangle':
        return false
      case 'ellipse': {
        const { cx, cy, rx, ry } = this.#ellipse()
        if (rx <= 0 || ry <= 0) return true
        const dx = Math.max((cell.x0 - cx) / rx, 0, (cx - cell.x1) / rx)
        const dy = Math.max((cell.y0 - cy) / ry, 0, (cy - cell.y1) / ry)
        return dx * dx + dy * dy > 1 + slack + 1e-7
      }
      case 'brush': {
        const near = grown(cell, hair)
        return !this.#someLine((line) => overlaps(line.box, near) && isWithin(line, cell, shape.radius + hair))
      }
      case 'polygon':
        return (
          !this.#someLine((line) => isWithin(line, cell, line.slack + slack)) &&
          !this.#surrounds(cell, (crossings, winding) => crossings % 2 === 1 || winding !== 0)
        )
    }
  }

  /** Whether every point of a cell is in the shape. */
  covers(cell: Box): boolean {
    this.#budget.left -= 1
    if (!contains(this.box, cell)) return false
    const { shape } = this
    switch (shape.kind) {
      case 'rectangle':
        return true
      case 'ellipse': {
        const { cx, cy, rx, ry } = this.#ellipse()
        if (rx <= 0 || ry <= 0) return false
        return cornersOf(cell).every(({ x, y }) => {
          const [dx, dy] = [(x - cx) / rx, (y - cy) / ry]
          return dx * dx + dy * dy <= 1 - slack
        })
      }
      case 'brush':
        return this.#someLine(
          ({ a, b, box }) =>
            contains(box, cell) &&
            cornersOf(cell).every((corner) => segmentDistance(corner, a, b) <= shape.radius - slack),
        )
      case 'polygon':
        return (
          !this.#someLine((line) => isWithin(line, cell, slack)) &&
          this.#surrounds(cell, (crossings, winding) => crossings % 2 === 1 && winding !== 0)
        )
    }
  }

  #ellipse(): { cx: number; cy: number; rx: number; ry: number } {
    const { x0, y0, x1, y1 } = this.box
    return { cx: (x0 + x1) / 2, cy: (y0 + y1) / 2, rx: (x1 - x0) / 2, ry: (y1 - y0) / 2 }
  }

  #someLine(isMeant: (line: Line) => boolean): boolean {
    return this.#lines.some((line) => {
      this.#budget.left -= 1
      return isMeant(line)
    })
  }

  /**
   * How often a polygon's edges pass a cell's middle on one side, and how often they go around it. Pictures are painted by
   * the one, points judged by the other: only where both agree is it certain.
   */
  #surrounds({ x0, y0, x1, y1 }: Box, isMeant: (crossings: number, winding: number) => boolean): boolean {
    const middle = { x: (x0 + x1) / 2, y: (y0 + y1) / 2 }
    let [crossings, winding] = [0, 0]
    for (const { a, b } of this.#lines) {
      if (a.y > middle.y === b.y > middle.y) continue
      const side = sideOf(a, b, middle)
      if (b.y > a.y ? side <= 0 : side >= 0) continue
      crossings += 1
      winding += b.y > a.y ? 1 : -1
    }
    return isMeant(crossings, winding)
  }
}

function linesOf(shape: FogShape): Line[] {
  if (shape.kind === 'brush') {
    const { points, radius } = shape
    return points.map((b, place) => {
      const a = points[Math.max(0, place - 1)] ?? b
      return { a, b, box: boxAround([a, b], radius), slack: 0 }
    })
  }
  if (shape.kind !== 'polygon') return []
  const { points } = shape
  return points.map((b, place) => {
    const a = points.at(place - 1) ?? b
    const length = distance(b.x - a.x, b.y - a.y)
    const beyond = length > 0 ? Math.min(1e-9 / length, 2 * length + hair) : 0
    return { a, b, box: boxAround([a, b]), slack: beyond + hair }
  })
}

function grown({ x0, y0, x1, y1 }: Box, margin: number): Box {
  return { x0: x0 - margin, y0: y0 - margin, x1: x1 + margin, y1: y1 + margin }
}

/** Whether two boxes share a point, were it only a corner. */
export function overlaps(a: Box, b: Box): boolean {
  return a.x0 <= b.x1 && b.x0 <= a.x1 && a.y0 <= b.y1 && b.y0 <= a.y1
}

function contains(outer: Box, { x0, y0, x1, y1 }: Box): boolean {
  return x0 >= outer.x0 && x1 <= outer.x1 && y0 >= outer.y0 && y1 <= outer.y1
}

/** Whether a line comes as near to a cell as this. Most lie far off: their boxes alone tell so. */
function isWithin({ a, b }: Line, cell: Box, reach: number): boolean {
  const isFar =
    Math.min(a.x, b.x) > cell.x1 + reach ||
    Math.max(a.x, b.x) < cell.x0 - reach ||
    Math.min(a.y, b.y) > cell.y1 + reach ||
    Math.max(a.y, b.y) < cell.y0 - reach
  if (isFar) return false
  if (pointToCell(a, cell) <= reach || pointToCell(b, cell) <= reach) return true
  const corners = cornersOf(cell)
  return corners.some(
    (corner, place) => segmentDistance(corner, a, b) <= reach || crosses(a, b, corner, corners.at(place - 1) ?? corner),
  )
}

function pointToCell({ x, y }: MapPoint, { x0, y0, x1, y1 }: Box): number {
  return distance(Math.max(x0 - x, 0, x - x1), Math.max(y0 - y, 0, y - y1))
}

function crosses(a: MapPoint, b: MapPoint, c: MapPoint, d: MapPoint): boolean {
  return sideOf(a, b, c) * sideOf(a, b, d) < 0 && sideOf(c, d, a) * sideOf(c, d, b) < 0
}
