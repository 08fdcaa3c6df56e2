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
import { readTold } from '#model/base/read-told.ts'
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

/** The room and the seat that a file is carried for, however long it takes. */
function openTransfer() {
  const { code, token } = expectRoomSeat()
  return { key: roomSeatKey(), code, token }
}

/** Asks the room about the files of maps, for as long as the window stays in its campaign. */
async function requestMapAssets(
  request: MapAssetRequest,
  { key, code, token } = openTransfer(),
): Promise<MapAssetAnswer> {
  if (!('mapId' in request)) assertNotPreviewing()
  const check = () => must(key === roomSeatKey() && readRoomSeat()?.token === token, 'The campaign changed.')
  check()
  const waited = new Promise((done) => setTimeout(done, shortestWait))
  const [answer] = await Promise.all([askForMapAssets({ code, token, request }), waited])
  check()
  return answer
}

/** Sends a map's file to the room, unless it has it. */
export async function sendMapAsset(
  { manifest, parts }: MapAssetBundle,
  progress?: (text: string) => void,
  transfer = openTransfer(),
): Promise<void> {
  const { complete } = await requestMapAssets({ action: 'begin', manifest }, transfer)
  if (complete) return
  const { id: assetId } = manifest
  for (let from = 0; from < parts.length; from += partsAtOnce) {
    progress?.(`Uploading map ${Math.round((from / parts.length) * 100)}%`)
    const some = parts.slice(from, from + partsAtOnce)
    await requestMapAssets({ action: 'parts', assetId, parts: some }, transfer)
  }
  await requestMapAssets({ action: 'complete', assetId }, transfer)
}

const unavailable = 'The map manifest is unavailable.'
const incomplete = 'The map download is incomplete.'

/** Gets a map's file from the room; the DM's device keeps it. */
export async function fetchMapAsset(
  mapId: string,
  { id: assetId, sha256 }: MapMediaRef,
  transfer = openTransfer(),
): Promise<MapAssetBundle> {
  const answer = await requestMapAssets({ action: 'manifest', assetId, mapId }, transfer)
  const manifest = parseOrRefuse(mapAssetManifestSchema, answer.manifest ?? refuse(unavailable))
  must(manifest.sha256 === sha256, 'The map identity changed. Reload the map.')
  const parts: MapAssetPart[] = []
  while (parts.length < partCount(manifest.bytes)) {
    const range = { from: parts.length, count: partsAtOnce }
    const next = await requestMapAssets({ action: 'read', assetId, mapId, ...range }, transfer)
    if (!next.parts?.length) refuse(incomplete)
    parts.push(...next.parts)
  }
  const bundle = readTold(mapAssetBundleSchema, { manifest, parts }) ?? refuse(incomplete)
  await verifyMapAsset(bundle)
  if (readStoredSeat().role === 'dm' && !isPreviewing()) await cacheMapAsset(bundle)
  return bundle
}

/** Sends what the room lacks and this device has. */
export async function sendMissingMapAssets(): Promise<void> {
  const kept = await keptMapAssets()
  if (kept.size === 0) return
  const transfer = openTransfer()
  const { missing = [] } = await requestMapAssets({ action: 'missing' }, transfer)
  for (const id of missing.filter((each) => kept.has(each))) {
    const bundle = await readCachedMapAsset(id)
    if (bundle) await sendMapAsset(bundle, undefined, transfer)
  }
}

/** Gets every file that the campaign names and this device lacks. Those that the room lacks too are lost already. */
export async function fetchMissingMapAssets(): Promise<void> {
  const transfer = openTransfer()
  const { world, reports } = (await readCampaign()).journal
  const kept = await keptMapAssets()
  for (const { mapId, media } of await collectMapMedia(world?.maps, reports)) {
    if (kept.has(media.id)) continue
    kept.add(media.id)
    await fetchMapAsset(mapId, media, transfer).catch((error: unknown) => {
      if (!(error instanceof Refusal) || error.message !== unavailable) throw error
    })
  }
}
