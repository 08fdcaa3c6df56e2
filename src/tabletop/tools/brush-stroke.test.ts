/*
 * Tests that a brush stroke is cut into runs without gaps, stops growing when full, and still
 * reveals what the finger went over once it is stored as fog shapes. The first tests use a stroke
 * made by hand, the last one paints random ways through appendPoint.
 */
import { expect, test } from 'vitest'
import type { FogShape } from '#model/records/world/fog.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import { isFogRevealed } from '#model/rules/maps/fog.ts'
import { isNearLine } from '#model/rules/maps/geometry.ts'
import { Chance } from '#model/testing/random/chance.ts'
import { appendPoint, type BrushStroke, strokeRuns } from './brush-stroke.ts'

/**
 * Feeds the points one by one, as a finger would, so the thinning on the way is tested too.
 */
const painted = ([first = { x: 0, y: 0 }, ...rest]: readonly MapPoint[], radius: number) =>
  rest.reduce<BrushStroke>(appendPoint, { reveal: true, radius, points: [first], thinned: 0 })

/** A stroke that was thinned out already, all but its last point. */
const thinStroke = (length: number): BrushStroke => ({
  reveal: true,
  radius: 0.03,
  points: Array.from({ length }, (_, index) => ({ x: index / 10_000, y: 0.5 })),
  thinned: length - 1,
})

// Neighbouring runs share a point: 201 points give 200 and 2, and 20 runs of 200 hold 3981, as 19
// are counted twice.
test.each([
  [1, [1]],
  [200, [200]],
  [201, [200, 2]],
  [3981, Array.from({ length: 20 }, () => 200)],
])('a stroke of %i points is cut where the next shape goes on', (length, lengths) => {
  const runs = strokeRuns(thinStroke(length))
  expect(runs.map((run) => run.length)).toEqual(lengths)
  expect(runs.slice(1).map(([first]) => first)).toEqual(runs.slice(0, -1).map((run) => run.at(-1)))
})

test('a full stroke keeps what it has', () => {
  const stroke = thinStroke(3981)
  const full = appendPoint(stroke, { x: 0.9, y: 0.9 })
  expect(full).toEqual({ ...stroke, isFull: true })
  // The very same object comes back, not just an equal one.
  expect(appendPoint(full, { x: 0.1, y: 0.1 })).toBe(full)
})

test('what is stored reveals what the finger went over', () => {
  const chance = new Chance(7)
  const part = () => chance.below(10_000) / 10_000
  for (let round = 0; round < 12; round += 1) {
    const radius = 0.01 + part() * 0.06
    let [at, angle] = [{ x: part(), y: part() }, part() * 6]
    const way = Array.from({ length: 900 }, () => {
      // Turns by at most 0.4 either way, so the way bends like a drawn line.
      angle += (part() - 0.5) * 0.8
      const inside = (value: number) => Math.min(1, Math.max(0, value))
      at = { x: inside(at.x + Math.cos(angle) * 0.004), y: inside(at.y + Math.sin(angle) * 0.004) }
      return at
    })
    const shapes = strokeRuns(painted(way, radius)).map((points, index): FogShape => ({
      id: `${index}`,
      kind: 'brush',
      reveal: true,
      radius,
      points,
    }))
    // Looks this close to the edge of the brush are left undecided, since the thinned line may
    // differ slightly from the way.
    const rim = 0.001
    for (let look = 0; look < 300; look += 1) {
      const point = { x: part(), y: part() }
      const isRevealed = isFogRevealed(point, { enabled: true, base: 'concealed', shapes })
      if (isNearLine(point, way, radius - rim)) expect(isRevealed).toBe(true)
      else if (!isNearLine(point, way, radius + rim)) expect(isRevealed).toBe(false)
    }
  }
})
