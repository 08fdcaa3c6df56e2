/*
 * Checks that places and shops become rows with their full path, while other entries of a pack are
 * left out.
 */
import { expect, test } from 'vitest'
import type { ResourcePack } from '../../records/library/resource-pack.ts'
import { packPlaceRows } from './pack-place-rows.ts'

test('places and shops of a book know the way to them, from the outermost in', () => {
  const place = (id: string, locationKind: string, parentId: string | null) => ({
    id,
    name: id,
    kind: 'location',
    locationKind,
    parentId,
  })
  // Children stand before their parents here, so the path has to follow `parentId` and not the
  // order of the list. The rows keep that order.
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
  // The cast is needed because the entries carry just the fields that the rows are made from.
  expect(packPlaceRows({ entries } as unknown as ResourcePack)).toEqual([
    { kind: 'area', name: 'Cove', parentId: null, path: [coast, port] },
    { ...port, parentId: null, path: [coast] },
    { ...coast, parentId: null, path: [] },
    { kind: 'shop', name: 'Smithy', parentId: null, path: [coast] },
  ])
})
