/*
 * Merges two edits of one text and compares the whole result, separators included, for comma lists
 * and for lines.
 */
import { expect, test } from 'vitest'
import { mergeTexts } from './merge-texts.ts'

// Columns are the name, the text before, mine, theirs and the result. Where both replace a part,
// theirs keeps its place and mine goes to the end, as no part of mine was placed before it.
test.each([
  ['both add', 'Exhaustion 1', 'Exhaustion 1, raging', 'Exhaustion 1; prone', 'Exhaustion 1, raging; prone'],
  ['both write the same', 'Prone', 'Prone, blind', 'Prone, blind', 'Prone, blind'],
  [
    'one adds what stands after a part that the other took out',
    'Prone, deaf',
    'Prone, deaf, blind',
    'deaf',
    'deaf, blind',
  ],
  [
    'both replace one part',
    'Exhaustion 1, deaf',
    'Exhaustion 2, deaf',
    'Exhaustion 3, deaf',
    'Exhaustion 3, deaf, Exhaustion 2',
  ],
  ['one empties it', 'Prone', '', 'Prone, deaf', 'deaf'],
])('items: %s', (_, before, mine, theirs, merged) => {
  expect(mergeTexts(before, mine, theirs, 'items')).toBe(merged)
})

test('lines stay where they were written, with the room between them, and two of one kind are two', () => {
  const before = 'Boat\nTorch\n\nHouse'
  const mine = 'Boat\nTorch\nRope\n\nHouse\nTorch'
  const theirs = 'Debts, 12 gp\n\nBoat\nTorch\n\nHouse, sold'
  // The plain "House" is gone from theirs, so the second "Torch" follows "Rope", the last of mine
  // that found a place.
  expect(mergeTexts(before, mine, theirs, 'lines')).toBe('Debts, 12 gp\n\nBoat\nTorch\nRope\nTorch\n\nHouse, sold')
})
