/*
 * Splits a nested value with partsOf, copies each part as a message to a worker would, and expects
 * the collector to rebuild it exactly.
 */
import { expect, test } from 'vitest'
import { partCollector, partsOf } from './parts.ts'

test('what travels in pieces arrives whole, and none of them is large', () => {
  const records = Array.from({ length: 2500 }, (_, id) => ({ id, tags: ['a', { b: id }] }))
  // 300,000 digits with two-letter separators make 899,998 letters, enough for two pieces.
  const text = Array.from({ length: 300_000 }, (_, place) => place % 10).join('… ')
  const whole = {
    snapshot: { ledger: records, purses: [], journal: { world: { maps: records.slice(0, 3) }, empty: {} } },
    names: new Map([['x', new Set([1])]]),
    text,
    nothing: undefined,
  }
  const parts = [...partsOf(whole)]
  const collector = partCollector()
  for (const part of parts) collector.add(structuredClone(part))
  expect(collector.whole()).toStrictEqual(whole)
  expect(Math.max(...parts.map(({ value }) => JSON.stringify(value ?? null).length))).toBeLessThan(600_000)
})
