/*
 * Checks where `relativeAge` rounds up to the next unit, with the moment itself at zero.
 */
import { expect, test } from 'vitest'
import { relativeAge } from './relative-age.ts'

test.each([
  [-5, 'now'],
  [29, 'now'],
  [30, '1m'],
  [59 * 60 + 29, '59m'],
  [59 * 60 + 30, '1h'],
  [23.5 * 3600, '1d'],
  [36 * 3600, '2d'],
])('%s seconds ago is “%s”', (seconds, text) => expect(relativeAge(0, seconds * 1000)).toBe(text))
