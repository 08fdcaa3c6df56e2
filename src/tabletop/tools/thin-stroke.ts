import { clamp } from '#model/base/clamp.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import { segmentDistance } from '#model/rules/maps/geometry.ts'

// What is drawn by hand has a point for every twitch. It is kept with those that matter for the eye.

const step = 10_000

export function roundStrokePoint({ x, y }: MapPoint): MapPoint {
  const rounded = (value: number) => clamp(Math.round(value * step) / step, 0, 1)
  return { x: rounded(x), y: rounded(y) }
}

/** The same line with fewer points: none of those left out lies farther from it than the tolerance. */
export function thinStroke(drawn: readonly MapPoint[], tolerance: number): MapPoint[] {
  const points = drawn.map(roundStrokePoint).filter(({ x, y }, index, all) => {
    const before = all[index - 1]
    return before?.x !== x || before.y !== y
  })
  const kept = new Set([0, points.length - 1])
  const ranges: [number, number][] = [[0, points.length - 1]]
  for (let range = ranges.pop(); range; range = ranges.pop()) {
    const [first, last] = range
    const [from, to] = [points[first], points[last]]
    let [farthest, most] = [first, tolerance]
    for (let index = first + 1; index < last; index += 1) {
      const point = points[index]
      const away = point && from && to ? segmentDistance(point, from, to) : 0
      if (away > most) [farthest, most] = [index, away]
    }
    if (farthest === first) continue
    kept.add(farthest)
    ranges.push([first, farthest], [farthest, last])
  }
  return points.filter((_, index) => kept.has(index))
}
