/*
 * Checks what typed gold amounts become in copper, and that each valid one survives being written
 * as text and read again.
 */
import { expect, test } from 'vitest'
import { copperToGpText, parseGpToCopper } from './gold-text.ts'

// 0.29 * 100 is slightly below 29 in floating point, so that row needs the rounding.
test.each([
  ['2.5', 250],
  [' 1.10 ', 110],
  ['0.07', 7],
  ['0.29', 29],
  ['12 gp, 3 sp', 1230],
  ['0', 0],
  ['10000000000', 10 ** 12],
  [' ', 'blank'],
  ['0.005', 'invalid'],
  ['-1', 'invalid'],
  ['ten', 'invalid'],
  ['.', 'invalid'],
  ['10000000000.01', 'invalid'],
])('"%s" gold pieces are %s copper', (text, copper) => {
  expect(parseGpToCopper(text)).toBe(copper)
  if (typeof copper === 'number') expect(parseGpToCopper(copperToGpText(copper))).toBe(copper)
})
