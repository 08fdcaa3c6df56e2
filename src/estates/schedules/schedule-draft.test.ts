/*
 * Checks how typed cycles and days are read, which pairs are valid and when a shop opens next.
 */
import { expect, test } from 'vitest'
import { isValidSchedule, nextOpening, readDays } from './schedule-draft.ts'

test.each([
  ['7', '0,1,2,3,4', true],
  ['7', ' 3, 1 ', true],
  ['7', '０、３', true],
  ['7', '', true],
  ['7', '1,1', false],
  ['7', '1,', false],
  ['3', '0,1,2,3,4', false],
  ['7', '-1', false],
  ['7', '1.5', false],
  ['31', '0', false],
  ['', '0', false],
])('a cycle of "%s" days, open on "%s": %s', (cycle, days, isValid) => {
  expect(isValidSchedule({ cycle, days })).toBe(isValid)
})

test('days are kept in the order in which they are written', () => {
  expect(readDays('3,1')).toEqual([3, 1])
})

// Cycles count from day 0, so day 12 is position 5 of 7: position 0 comes on day 14, position 4 on
// day 18.
test.each([
  ['0,1,2,3,4', 12, 14],
  ['5', 12, 12],
  ['4', 12, 18],
  ['', 12, undefined],
  ['9', 12, undefined],
])('a week open on "%s" opens after day %i on day %s', (days, today, opening) => {
  expect(nextOpening({ cycle: '7', days }, today)).toBe(opening)
})
