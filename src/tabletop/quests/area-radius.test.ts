/*
 * Checks that typed radii turn into shares of the picture's width and back.
 */
import { expect, test } from 'vitest'
import { mapGridSchema } from '#model/records/world/map-grid.ts'
import type { MapScale } from '#model/records/world/map-scale.ts'
import { radiusText, readRadius } from './area-radius.ts'

/**
 * Thirty tiles fill half the picture, which makes it 300 feet wide: 30 feet are 0.1.
 */
const grid = mapGridSchema.parse({ columns: 30, rows: 20, width: 0.5 })
/**
 * Half the width is 6 miles, so 3 of 12 are 0.25.
 */
const scale: MapScale = { a: { x: 0, y: 0.5 }, b: { x: 0.5, y: 0.5 }, distance: 6, unit: 'mi', aspect: 2 }

test.each([
  ['feet', { grid }, '30', 0.1],
  ['miles', { scale }, '3', 0.25],
  ['percent', {}, '8', 0.08],
])('a radius is typed in %s', (_, map, text, r) => {
  expect(readRadius(map, text)).toBeCloseTo(r, 9)
  expect(radiusText(map, r)).toBe(text)
})

test.each(['', '0', '-5', 'wide', 'NaN'])('"%s" is no radius', (text) => {
  expect(readRadius({ grid }, text)).toBeUndefined()
})

test('no area is wider than it can be stored', () => {
  expect(readRadius({}, '1000')).toBe(2)
})
