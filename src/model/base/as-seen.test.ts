/*
 * Checks that isAsSeen forgives other clock times but no other difference, whichever way the seen
 * value is told.
 */
import { expect, test } from 'vitest'
import { isAsSeen, seenHash } from './as-seen.ts'
import { canonicalHash } from './canonical-hash.ts'
import { canonicalJson } from './canonical-json.ts'

/**
 * The note only looks like a time field. An undefined closedAt is left out of the JSON, so 9 adds
 * a field instead of changing a time.
 */
const stored = { id: 'a', at: 5, deed: { soldAt: 7, note: '"at":5' }, closedAt: undefined as number | undefined }

test.each([
  ['by another clock', { at: 2, deed: { ...stored.deed, soldAt: 1.5e12 } }, true],
  ['before it was closed', { closedAt: 9 }, false],
  ['with another text that reads like a time', { deed: { ...stored.deed, note: '"at":6' } }, false],
  ['with a place that only has the name of a time', { at: { x: 5 } }, false],
])('what was seen %s', (_, fields, isSame) => {
  const seen = { ...stored, ...fields }
  // Value, JSON text and hash have to get the same answer.
  expect([seen, canonicalJson(seen), seenHash(seen)].map((told) => isAsSeen(stored, told))).toEqual(
    Array.from({ length: 3 }, () => isSame),
  )
})

test('older clients send a hash of the times as well', () => expect(isAsSeen(stored, canonicalHash(stored))).toBe(true))
