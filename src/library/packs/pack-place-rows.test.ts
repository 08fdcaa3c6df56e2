/*
 * Checks the way from a pack's entries to campaign places in two steps: rows with full paths are
 * made from the entries, then planned into portions and applied to a test campaign. The second
 * test builds its rows by hand, so it covers planning and applying alone.
 */
import { expect, test } from 'vitest'
import { applyCommand } from '#model/engine/apply-command.ts'
import type { ResourcePack } from '#model/records/library/resource-pack.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { campaign, dm } from '#model/testing/campaign.ts'
import { packPlaceRows } from './pack-place-rows.ts'
import { planPackPlaces } from './plan-pack-places.ts'

test('places and shops of a book know the way to them, from the outermost in', () => {
  const place = (id: string, locationKind: string, parentId: string | null) => ({
    id,
    name: id,
    kind: 'location',
    locationKind,
    parentId,
  })
  // Children stand before their parents, so the paths cannot depend on the order of entries. The
  // creature must leave no row.
  const entries = [
    place('Cove', 'area', 'Port'),
    place('Port', 'town', 'Coast'),
    place('Coast', 'region', null),
    { id: 'Smithy', name: 'Smithy', kind: 'shop', parentId: 'Coast' },
    { id: 'Bat', name: 'Bat', kind: 'creature' },
  ]
  const [coast, port] = [
    { kind: 'region', name: 'Coast' },
    { kind: 'town', name: 'Port' },
  ]
  expect(packPlaceRows({ entries } as unknown as ResourcePack)).toEqual([
    { kind: 'area', name: 'Cove', parentId: null, path: [coast, port] },
    { ...port, parentId: null, path: [coast] },
    { ...coast, parentId: null, path: [] },
    { kind: 'shop', name: 'Smithy', parentId: null, path: [coast] },
  ])
})

test('a pack with more places than one import takes comes in portions, and never twice', () => {
  const town = (index: number) => ({ kind: 'town' as const, name: `Town ${index}` })
  const coast = { kind: 'region' as const, name: 'Coast' }
  // Rows come in pairs: row 0 is "Quay 0" inside Coast and "Town 0", row 1 is "Town 0" itself.
  // That makes 600 quays, 600 towns and one Coast, known only from paths: 1201 locations.
  const rows = Array.from({ length: 1200 }, (_, index) => ({
    ...(index % 2 ? town(index - 1) : { kind: 'area' as const, name: `Quay ${index}` }),
    parentId: null,
    path: index % 2 ? [coast] : [coast, town(index)],
  }))
  let table = campaign()
  let count = 0
  // Reads the table anew at each call, so the last plan sees what the portions added and must find
  // nothing new.
  const plan = () =>
    planPackPlaces({ market: readMarket(table.journal.market), shops: table.shops }, rows, () => `portion-${count++}`)
  const { portions, locations, review } = plan()
  expect([portions.length, locations, review.length]).toEqual([3, 1201, 1201])
  for (const portion of portions) table = applyCommand(table, dm, { kind: 'market-name-import', ...portion })
  expect(readMarket(table.journal.market).locations).toHaveLength(1201)
  expect(plan()).toMatchObject({ locations: 0, shops: 0 })
})
