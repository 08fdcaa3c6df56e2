/*
 * Checks the moments at which the chase changes, on a track 600 pixels wide.
 */
import { expect, test } from 'vitest'
import { chaseSceneAt, stepProgress } from './loot-loader-motion.ts'

test('a step is a rest, a pull and a rest, and ten steps are the whole way', () => {
  // At 0.75 seconds half of the pull is done, (0.75 - 0.6) / 0.3, and half of a tenth is 0.05.
  expect([0.6, 0.75, 0.9, 1.6, 9.9, 14].map((time) => Number(stepProgress(time).toFixed(3)))).toEqual([
    0, 0.05, 0.1, 0.1, 1, 1,
  ])
})

test('a coin hops off the sack, lies there, and is gone once the rogue has reached it', () => {
  // Coin 4 is the second of its step: it drops at 1 + 0.68 + 0.04 = 1.72 seconds.
  const coinAt = (time: number) => chaseSceneAt(time, 600).coins[4]
  expect(coinAt(1.719)).toBeUndefined()
  expect(coinAt(1.721)?.y).toBeCloseTo(116, 0)
  expect(coinAt(2.2)?.y).toBeCloseTo(128)
  expect(coinAt(12)).toBeUndefined()
})

test('the rider crosses at the end of the loop', () => {
  expect(chaseSceneAt(8.9, 600).hunter).toBeUndefined()
  // The ride ends at -240 + 600 + 280 = 640, just past the track.
  expect([9, 14.8].map((time) => chaseSceneAt(time, 600).hunter)).toEqual([-240, 640])
})
