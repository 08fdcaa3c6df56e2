/*
 * Checks the order of the saved encounters and when one of them opens by itself.
 */
import { expect, test } from 'vitest'
import { singleOpenEncounter, sortEncountersForReview } from './encounter-list.ts'

test('what waits for the DM comes first, and only a single fight under way opens by itself', () => {
  const rows = (['draft', 'active', 'review', 'awarded'] as const).map((status) => ({ code: 'device', status }))
  expect(sortEncountersForReview(rows).map(({ status }) => status)).toEqual(['review', 'active', 'draft', 'awarded'])
  // Active and review both count as open, so these rows hold two and neither is picked.
  expect(singleOpenEncounter(rows, 'device')).toBeNull()
  expect(singleOpenEncounter(rows.slice(0, 2), 'device')).toBe(rows[1])
  expect(singleOpenEncounter(rows.slice(0, 2), 'ROOM')).toBeNull()
})
