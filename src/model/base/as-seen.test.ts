import { expect, test } from 'vitest'
import { sameAsSeen, sameHashAsSeen, sameTerms, seenHash } from './as-seen.ts'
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

const quote = {
  terms: { cost: 5, parts: [{ holdingId: 'a', quantity: 2 }] },
  lots: [{ id: 'a', name: 'Steel', quantity: 9 }],
}

test.each([
  ['the terms as they are', quote, true],
  ['more left of a lot', { ...quote, lots: [{ ...quote.lots[0], quantity: 11 }] }, true],
  ['the day and a purse beside them, as older clients do', { ...quote, day: 3, payer: { gp: 7 } }, true],
  ['another price', { ...quote, terms: { ...quote.terms, cost: 4 } }, false],
  ['more to hand over', { ...quote, terms: { cost: 5, parts: [{ holdingId: 'a', quantity: 3 }] } }, false],
  ['another thing of that id', { ...quote, lots: [{ id: 'a', name: 'Gold', quantity: 9 }] }, false],
  ['nothing', {}, false],
])('whoever agreed to %s', (_, agreed, isSame) => {
  expect(sameTerms(quote, agreed)).toBe(isSame)
  expect(sameTerms(JSON.stringify(quote), JSON.stringify(agreed))).toBe(isSame)
})

test('what can’t be read agrees to nothing', () => expect(sameTerms(quote, 'a quote')).toBe(false))

test('older clients send a hash of the times as well', () =>
  expect(sameHashAsSeen(stored, canonicalHash(stored))).toBe(true))
