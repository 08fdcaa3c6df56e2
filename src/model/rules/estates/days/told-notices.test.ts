/*
 * Checks that toldNotices drops ship notices that tell of nothing but full payment, keeps those
 * with arrears, writes copper in mixed coins, and leaves a figure with a thousands separator as it
 * stands.
 */
import { expect, test } from 'vitest'
import { toldNotices } from './told-notices.ts'

test('a ship’s days are told in all coins, and only if they brought more than their price', () => {
  const told = toldNotices(
    [
      'Gull: 30 cp paid, 0 cp arrears.',
      'Gull: 1,200 gp, 3 sp paid.',
      'Gull: 3 sp paid; 1 sp, 2 cp unpaid.',
      'Gull: 350 cp paid, 12 cp arrears; 1/1.3888888888888888 downtime days travelled.',
      'Letter: 2,350 cp for Ana',
    ].map((summary) => ({ propertyId: 'gull', summary })),
  )
  expect(told.map(({ summary }) => summary)).toEqual([
    'Gull: 3 sp paid; 1 sp, 2 cp unpaid.',
    'Gull: 3 gp, 5 sp paid, 1 sp, 2 cp arrears; 1/1.39 downtime days travelled.',
    'Letter: 2,350 cp for Ana',
  ])
})
