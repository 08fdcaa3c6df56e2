/*
 * Checks with plain numbers where a wheel lands, that slices are hit at their centres, and which
 * slice points down.
 */
import { expect, test } from 'vitest'
import { placeWheel, sliceCentre, wheelHit } from './wheel-geometry.ts'

/**
 * Radius 124 plus 6 and 16 makes a margin of 146, hence the x of 254 below. At width 250 the
 * limits cross at 130 and 120, and the middle is 125.
 */
const phone = { left: 0, top: 100, width: 400, height: 600 }

test.each([
  ['stands around the finger', { x: 200, y: 350 }, phone, { x: 200, y: 350 }],
  ['moves away from the edge', { x: 395, y: 350 }, phone, { x: 254, y: 350, anchor: { x: 395, y: 350 } }],
  ['stands in the middle of what is too narrow for it', { x: 10, y: 300 }, { ...phone, width: 250 }, { x: 125 }],
])('the wheel %s', (_, press, room, expected) => {
  expect(placeWheel(press, 8, room)).toMatchObject(expected)
})

test('every slice is hit where its name stands, and nothing beside the ring', () => {
  for (const count of [2, 4, 8]) {
    const wheel = placeWheel({ x: 200, y: 350 }, count, phone, { lastBelow: true })
    for (let slice = 0; slice < count; slice += 1) {
      const { x, y } = sliceCentre(wheel, slice)
      expect(wheelHit(wheel, { x: wheel.x + x, y: wheel.y + y })).toBe(slice)
    }
    expect(wheelHit(wheel, wheel)).toBe('hub')
    expect(wheelHit(wheel, { x: wheel.x + wheel.radius + 7, y: wheel.y })).toBe('outside')
  }
})

test('near the top, the last slice is the lowest one: there the hand covers nothing', () => {
  // 150 lies above 300, a third of the way down, so the last slice turns to 90 degrees.
  const wheel = placeWheel({ x: 200, y: 150 }, 8, phone, { lastBelow: true })
  expect(sliceCentre(wheel, 7).x).toBeCloseTo(0)
  expect(sliceCentre(wheel, 7).y).toBeGreaterThan(0)
})
