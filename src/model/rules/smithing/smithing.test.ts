/*
 * Pins down how smith prices round and where they are refused, and how the notes of a finished
 * commission read.
 */
import { expect, test } from 'vitest'
import { commissionNotes } from './commission.ts'
import { smithCopper, smithMultiply } from './smith-money.ts'

// Null stands for a refusal. 7 × 0.5 is 3.5 and rounds up to 4, and even a millionth of a copper
// costs 1, whereas 0 stays 0 however large the factor.
test.each([
  [300, 0.07, 21],
  [7, 0.5, 4],
  [10, 1e-7, 1],
  [5, 2e21, null],
  [0, 1e21, 0],
  [600_000_000_000, 2, null],
])('%i copper times %d', (copper, factor, product) => {
  if (product === null) expect(() => smithMultiply(copper, factor)).toThrow('exceeds the supported copper range.')
  else expect(smithMultiply(copper, factor)).toBe(product)
})

test('a price is whole copper within range', () => {
  expect(smithCopper(0.2)).toBe(1)
  expect(() => smithCopper(1_000_000_000_000.5)).toThrow('exceeds the supported copper range.')
  expect(() => smithCopper(Number.NaN)).toThrow('exceeds the supported copper range.')
})

test('a finished item tells who made it, and when', () => {
  const terms = { description: 'A fine blade', makerName: 'Mira', shopName: 'Anvil' }
  // Minutes count from midnight: 545 is 9 × 60 + 5, so 09:05.
  const clock = { orderedDay: 9, orderedMinute: 0, completedDay: 12, completedMinute: 545 }
  expect(commissionNotes({ id: 'c', terms, ...clock }).split('\n')).toEqual([
    'A fine blade',
    'Made by Mira at Anvil.',
    'Commissioned campaign day 9, 00:00.',
    'Completed campaign day 12, 09:05.',
    'Commission record: c.',
  ])
})
