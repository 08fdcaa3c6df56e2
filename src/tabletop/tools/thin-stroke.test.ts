/*
 * Checks that `thinStroke` drops points without bending the line, and what it keeps of very short
 * strokes.
 */
import { expect, test } from 'vitest'
import { segmentDistance } from '#model/rules/maps/geometry.ts'
import { thinStroke } from './thin-stroke.ts'

test('a thinned stroke keeps its shape', () => {
  // Dividing by 1999 brings the last point back onto the first, so thinning starts from a range
  // whose two ends coincide.
  const circle = Array.from({ length: 2000 }, (_, index) => {
    const angle = (index / 1999) * 2 * Math.PI
    return { x: 0.5 + 0.4 * Math.cos(angle), y: 0.5 + 0.4 * Math.sin(angle) }
  })
  const thin = thinStroke(circle, 0.0008)
  expect(thin.length).toBeLessThan(80)
  const away = circle.map((point) =>
    Math.min(...thin.slice(1).map((to, index) => segmentDistance(point, thin[index] ?? to, to))),
  )
  // A point is also rounded by half a step each way.
  expect(Math.max(...away)).toBeLessThan(0.0008 + 0.0001)
})

test.each([
  ['only its ends, of a straight line', [0, 0.1, 0.5, 0.9], [0, 0.9]],
  ['one point of a dot', [0.50001, 0.50002, 0.49999], [0.5]],
  ['the way back', [0.1, 0.6, 0.2], [0.1, 0.6, 0.2]],
  ['nothing of nothing', [], []],
])('keeps %s', (_, drawn, kept) => {
  // The dot's three values all round to 0.5, and repeats are dropped before thinning.
  const along = (values: readonly number[]) => values.map((x) => ({ x, y: 0.5 }))
  expect(thinStroke(along(drawn), 0.0008)).toEqual(along(kept))
})
