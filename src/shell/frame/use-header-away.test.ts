/*
 * Runs `isHeaderAway` through a table: the header is 64 pixels high, and moves of 8 and 9 pixels
 * stand on both sides of the threshold.
 */
import { expect, test } from 'vitest'
import { isHeaderAway } from './use-header-away.ts'

test.each([
  ['reading on takes it away', false, 100, 109, true],
  ['a small move changes nothing', false, 100, 108, false],
  ['nor back', true, 108, 100, true],
  ['scrolling up brings it back', true, 200, 191, false],
  ['at the top it is always there', true, 500, 64, false],
])('%s', (_, was, lastY, y, away) => expect(isHeaderAway(was, lastY, y, 64)).toBe(away))
