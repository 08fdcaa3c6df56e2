/*
 * Checks how groupRecordsByPoint gathers records by exact point and orders the groups.
 */
import { expect, test } from 'vitest'
import type { MapPlaceRecord } from '#model/rules/maps/map-record-entries.ts'
import { campaign } from '#model/testing/campaign.ts'
import { groupRecordsByPoint } from './record-icons.tsx'

test('the party’s sign lies below the door that it came in by, and beside what stands at the same place', () => {
  const at = (kind: MapPlaceRecord['kind'], x: number): MapPlaceRecord => {
    return { id: `${kind}-${x}`, label: kind, kind, point: { x, y: 0.5 } }
  }
  const records = [at('Map', 0.5), at('Shop', 0.8), at('Party', 0.8), at('Party', 0.51)]
  // The party at 0.51 comes last but stands alone, so its group moves to the front; the one at 0.8
  // shares a point with the shop and keeps its turn.
  const groups = groupRecordsByPoint(records, new Set(records.map(({ kind }) => kind)), campaign())
  expect(groups.map(({ icons }) => icons.map(({ kind }) => kind))).toEqual([['Party'], ['Map'], ['Shop', 'Party']])
})
