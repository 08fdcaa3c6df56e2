import {
  type MapAssetBundle,
  mapAssetBundleSchema,
  mapAssetManifestSchema,
  type MapAssetPart,
  partCount,
  partsAtOnce,
  verifyMapAsset,
} from '#contract/maps/map-asset.ts'
import type { MapAssetAnswer } from '#contract/rooms/room-answers.ts'
import type { MapAssetRequest } from '#contract/rooms/room-inputs.ts'
import { must, parseOrRefuse, Refusal, refuse } from '#model/base/refusal.ts'
import type { MapMediaRef } from '#model/records/world/map-media.ts'
import { readCampaign } from '#storage/db/change-table.ts'
import { expectRoomSeat, readRoomSeat, roomSeatKey } from '#storage/device/room/room-seat.ts'
import { readStoredSeat } from '#storage/device/seat.ts'
import { collectMapMedia } from '#storage/map-assets/collect-map-media.ts'
import { cacheMapAsset, keptMapAssets, readCachedMapAsset } from '#storage/map-assets/kept-map-assets.ts'
import { assertNotPreviewing, isPreviewing } from '#storage/state/preview.ts'
import { askForMapAssets } from './ask-room.ts'

/** Many files in a row would otherwise use up what a seat may ask, and its other questions would be refused. */
const shortestWait = 45

/** Asks the room of this moment about the files of maps, for as long as the window stays in its campaign. */
function mapAssetRequests(): (request: MapAssetRequest) => Promise<MapAssetAnswer> {
  const key = roomSeatKey()
  const { code, token } = expectRoomSeat()
  const check = () => must(key === roomSeatKey() && readRoomSeat()?.token === token, 'The campaign changed.')
  return async (request) => {
    check()
    const waited = new Promise((done) => setTimeout(done, shortestWait))
    const [answer] = await Promise.all([askForMapAssets({ code, token, request }), waited])
    check()
    return answer
  }
}

/** Sends a map's file to the room, unless it has it. */
export async function sendMapAsset(
  { manifest, parts }: MapAssetBundle,
  progress?: (text: string) => void,
): Promise<void> {
  const ask = mapAssetRequests()
  const send = (request: MapAssetRequest) => {
    assertNotPreviewing()
    return ask(request)
  }
  const { complete } = await send({ action: 'begin', manifest })
  if (complete) return
  const { id: assetId } = manifest
  for (let from = 0; from < parts.length; from += partsAtOnce) {
    progress?.(`Uploading map ${Math.round((from / parts.length) * 100)}%`)
    await send({ action: 'parts', assetId, parts: parts.slice(from, from + partsAtOnce) })
  }
  await send({ action: 'complete', assetId })
}

const unavailable = 'The map manifest is unavailable.'

/** Gets a map's file from the room; the DM's device keeps it. */
export async function fetchMapAsset(mapId: string, { id: assetId, sha256 }: MapMediaRef): Promise<MapAssetBundle> {
  const ask = mapAssetRequests()
  const answer = await ask({ action: 'manifest', assetId, mapId })
  const manifest = parseOrRefuse(mapAssetManifestSchema, answer.manifest ?? refuse(unavailable))
  must(manifest.sha256 === sha256, 'The map identity changed. Reload the map.')
  const parts: MapAssetPart[] = []
  while (parts.length < partCount(manifest.bytes)) {
    const next = await ask({ action: 'read', assetId, mapId, from: parts.length, count: partsAtOnce })
    if (!next.parts?.length) refuse('The map download is incomplete.')
    parts.push(...next.parts)
  }
  const bundle = parseOrRefuse(mapAssetBundleSchema, { manifest, parts })
  await verifyMapAsset(bundle)
  if (readStoredSeat().role === 'dm' && !isPreviewing()) await cacheMapAsset(bundle)
  return bundle
}

/** Sends what the room lacks and this device has. */
export async function sendMissingMapAssets(): Promise<void> {
  const kept = await keptMapAssets()
  if (kept.size === 0) return
  const { missing = [] } = await mapAssetRequests()({ action: 'missing' })
  for (const id of missing.filter((each) => kept.has(each))) {
    const bundle = await readCachedMapAsset(id)
    if (bundle) await sendMapAsset(bundle)
  }
}

/** Gets every file that the campaign names and this device lacks. Those that the room lacks too are lost already. */
export async function fetchMissingMapAssets(): Promise<void> {
  const { world, reports } = (await readCampaign()).journal
  const kept = await keptMapAssets()
  for (const { mapId, media } of await collectMapMedia(world?.maps, reports)) {
    if (kept.has(media.id)) continue
    kept.add(media.id)
    await fetchMapAsset(mapId, media).catch((error: unknown) => {
      if (!(error instanceof Refusal) || error.message !== unavailable) throw error
    })
  }
}
