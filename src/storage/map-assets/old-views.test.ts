/*
 * Checks `dropOldViews` against a real campaign and real kept files. Each file is cached first,
 * then named by a map, by an ended session's snapshot or by nothing, and the ids left on the
 * device are compared. The function remembers between calls what was unnamed, so the number and
 * order of calls matter.
 */
import { beforeEach, expect, test } from 'vitest'
import { createMapAssetBundle, mapMediaRef } from '#contract/maps/map-asset.ts'
import type { MapMediaRef } from '#model/records/world/map-media.ts'
import { mapRecordSchema } from '#model/records/world/map-record.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { campaign } from '#model/testing/campaign.ts'
import { changeCampaign } from '../db/change-table.ts'
import { emptyDevice } from '../testing/empty-device.ts'
import { dropOldViews } from './drop-old-views.ts'
import { cacheMapAsset, keptMapAssets, readCachedMapAsset } from './kept-map-assets.ts'

beforeEach(emptyDevice)

/**
 * The letter makes the bytes differ, so that each call keeps a file of its own.
 */
async function keep(letter: string, purpose: 'original' | 'render'): Promise<MapMediaRef> {
  const file = new Blob([letter, new Uint8Array(200_000)], { type: 'image/webp' })
  const preview = 'data:image/webp;base64,AAAA'
  const bundle = await createMapAssetBundle(file, { width: 40, height: 30, preview, purpose })
  await cacheMapAsset(bundle)
  return mapMediaRef(bundle.manifest)
}

/**
 * The media hangs on a frame shown to the party, not on the map as its own file. The same campaign
 * serves as the open table and, as JSON, as a snapshot.
 */
const campaignWith = (media: MapMediaRef) => {
  const frame = { id: 'frame', audience: 'party', revision: 0, media }
  const map = { id: 'cave', name: 'Cave', image: '/art/map.webp', locationId: null, visible: true }
  const maps = [mapRecordSchema.parse({ ...map, anchors: [], markers: [], tabletop: { frames: [frame] } })]
  return campaign({ journal: { world: { ...emptyWorld(), maps } } })
}

test('the device forgets what players saw once neither a map nor an ended session names it', async () => {
  const [archived, old, current] = [await keep('A', 'render'), await keep('B', 'render'), await keep('C', 'render')]
  const unsaved = await keep('D', 'original')
  // A is named nowhere but in this text, so it stays only if the snapshot is searched.
  const reports = [{ id: 'r', name: 'One', at: 1, snapshot: JSON.stringify(campaignWith(archived)) }]
  const { journal, ...stores } = campaignWith(current)
  await changeCampaign(() => ({ ...stores, journal: { ...journal, reports } }))
  // Nothing counts as doubtful yet, so this run only notes B and D as unnamed.
  await dropOldViews()
  // Another window may be about to name it.
  expect((await keptMapAssets()).size).toBe(4)
  // B was unnamed both times and has to go. D is just as unnamed, but an original, and is expected
  // to stay.
  await dropOldViews()
  expect([...(await keptMapAssets())].toSorted()).toEqual([archived, current, unsaved].map(({ id }) => id).toSorted())
  expect(await readCachedMapAsset(old.id)).toBeUndefined()
})
