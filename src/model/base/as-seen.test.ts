import { expect, test } from 'vitest'
import { sameAsSeen, sameHashAsSeen, seenHash } from './as-seen.ts'
import { canonicalHash } from './canonical-hash.ts'

const stored = { id: 'a', at: 5, deed: { soldAt: 7, note: '"at":5' }, closedAt: undefined as number | undefined }

test.each([
  ['by another clock', { at: 2, deed: { ...stored.deed, soldAt: 1.5e12 } }, true],
  ['before it was closed', { closedAt: 9 }, false],
  ['with another text that reads like a time', { deed: { ...stored.deed, note: '"at":6' } }, false],
  ['with a place that only has the name of a time', { at: { x: 5 } }, false],
])('what was seen %s', (_, fields, isSame) => {
  const seen = { ...stored, ...fields }
  expect(sameAsSeen(stored, seen)).toBe(isSame)
  expect(sameHashAsSeen(stored, seenHash(seen))).toBe(isSame)
})

test('older clients send a hash of the times as well', () =>
  expect(sameHashAsSeen(stored, canonicalHash(stored))).toBe(true))
