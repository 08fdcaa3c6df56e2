import type { MapPoint } from '#model/records/world/map-point.ts'
import { thinStroke } from './thin-stroke.ts'

/** A stroke of the fog brush while it is painted. */
export interface BrushStroke {
  readonly reveal: boolean
  readonly radius: number
  readonly points: readonly MapPoint[]
  /** So many of its first points have been thinned out already. */
  readonly thinned: number
  /** It takes no more points. */
  readonly isFull?: boolean
}

/** A shape's points; the next one begins where the last one ended. */
const runLength = 200
const mostRuns = 20
const mostPoints = mostRuns * (runLength - 1) + 1
/** So many points are gathered before they are thinned out. */
const mostLoose = 400

export function appendPoint(stroke: BrushStroke, point: MapPoint): BrushStroke {
  if (stroke.isFull) return stroke
  const points = [...stroke.points, point]
  const longer = { ...stroke, points }
  if (points.length - stroke.thinned <= mostLoose && points.length <= mostPoints) return longer
  const thin = thinned(longer)
  return thin.points.length > mostPoints ? { ...stroke, isFull: true } : thin
}

/** The last point stays loose: what follows it may lie on the same line. */
function thinned(stroke: BrushStroke): BrushStroke {
  const tolerance = Math.min(0.0008, Math.max(0.0001, stroke.radius * 0.05))
  const points = [
    ...stroke.points.slice(0, stroke.thinned),
    ...thinStroke(stroke.points.slice(stroke.thinned), tolerance),
  ]
  return { ...stroke, points, thinned: points.length - 1 }
}

/** The finished stroke, as the points of one shape after the other. */
export function strokeRuns(stroke: BrushStroke): MapPoint[][] {
  const { points } = thinned(stroke)
  const count = Math.max(1, Math.ceil((points.length - 1) / (runLength - 1)))
  return Array.from({ length: count }, (_, run) => {
    const start = run * (runLength - 1)
    return points.slice(start, start + runLength)
  })
}
