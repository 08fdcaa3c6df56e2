/*
 * Follows six files through `dropUnnamedMedia` over 259 pretended days. The time a file has gone
 * unnamed is stored between runs, so each step builds on the ones before and none can be moved or
 * left out.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { createMapAssetBundle, mapMediaRef } from '#contract/maps/map-asset.ts'
import type { MapMediaRef } from '#model/records/world/map-media.ts'
import { mapRecordSchema } from '#model/records/world/map-record.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { campaign } from '#model/testing/campaign.ts'
import { MemoryStorage } from '#platform/testing/memory-storage.ts'
import { changeCampaign } from '../db/change-table.ts'
import { draftKeeper } from '../device/kept-drafts.ts'
import { emptyDevice } from '../testing/empty-device.ts'
import { dropUnnamedMedia } from './drop-unnamed-media.ts'
import { cacheMapAsset, keptMapAssets, readCachedMapAsset } from './kept-map-assets.ts'

beforeEach(emptyDevice)

async function keep(letter: string, purpose: 'original' | 'render'): Promise<MapMediaRef> {
  const file = new Blob([letter, new Uint8Array(200_000)], { type: 'image/webp' })
  const preview = 'data:image/webp;base64,AAAA'
  const bundle = await createMapAssetBundle(file, { width: 40, height: 30, preview, purpose })
  await cacheMapAsset(bundle)
  return mapMediaRef(bundle.manifest)
}

const campaignWith = (...media: MapMediaRef[]) => {
  // A frame takes its file's id, so several frames on one map stay distinct.
  const frames = media.map((file) => ({ id: file.id, audience: 'party', revision: 0, media: file }))
  const map = { id: 'cave', name: 'Cave', image: '/art/map.webp', locationId: null, visible: true }
  const maps = [mapRecordSchema.parse({ ...map, anchors: [], markers: [], tabletop: { frames } })]
  return campaign({ journal: { world: { ...emptyWorld(), maps } } })
}

test('the device forgets files that no map, no draft and no ended session has named for long', async () => {
  vi.stubGlobal('localStorage', new MemoryStorage())
  const [archived, old, current] = [await keep('A', 'render'), await keep('B', 'render'), await keep('C', 'render')]
  const [removed, back] = [await keep('D', 'original'), await keep('E', 'original')]
  const reports = [{ id: 'r', name: 'One', at: 1, snapshot: JSON.stringify(campaignWith(archived)) }]
  // Replaces the maps but carries the same report along each time, so A stays named throughout.
  const hold = async (...media: MapMediaRef[]) => {
    const { journal, ...stores } = campaignWith(...media)
    await changeCampaign(() => ({ ...stores, journal: { ...journal, reports } }))
  }
  // Time is passed in rather than read from the clock: one day is 86_400_000 ms, and only the
  // distance between days counts.
  const left = async (day: number) => {
    await dropUnnamedMedia(1e12 + day * 86_400_000)
    return [...(await keptMapAssets())].toSorted()
  }
  const ids = (...media: MapMediaRef[]) => media.map(({ id }) => id).toSorted()
  await hold(current)
  // Another window may be about to name it.
  expect((await left(0)).length).toBe(5)
  // B, a render, has outlasted its minute. D and E are originals and have waited one day of seven.
  expect(await left(1)).toEqual(ids(archived, current, removed, back))
  expect(await readCachedMapAsset(old.id)).toBeUndefined()
  // The removal of a map is taken back, and it is removed again later.
  await hold(current, back)
  // D has waited six days and stays. E is named again, which strikes its earlier waiting time from
  // the record.
  expect(await left(6)).toEqual(ids(archived, current, removed, back))
  await hold(current)
  // No map names F; until the draft is forgotten, that alone holds it.
  const begun = await keep('F', 'original')
  const draft = draftKeeper('db', 'map/new')
  draft.keep({}, { name: 'The crypt', tabletop: { media: begun } })
  draft.wait?.()
  // D has waited eight days and goes. E's count starts afresh here, at day 8, not at day 0.
  expect(await left(8)).toEqual(ids(archived, current, back, begun))
  expect(await left(250)).toEqual(ids(archived, current, begun))
  // The DM takes it back after all.
  draft.forget()
  // Needed to start F's count: without this run it would begin at day 259, and F would still be
  // there.
  await left(251)
  expect(await left(259)).toEqual(ids(archived, current))
})
