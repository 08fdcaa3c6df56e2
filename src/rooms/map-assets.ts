import type { MapAssetBundle } from '#contract/maps/map-asset.ts'
import { must, Refusal } from '#model/base/refusal.ts'
import type { MapMediaRef } from '#model/records/world/map-media.ts'
import { keptMapAssets, missingOriginal, readCachedMapAsset } from '#storage/map-assets/kept-map-assets.ts'
import { isGuestSession } from '#storage/state/guest-session.ts'
import { loadMapTransfer } from './resume-room.ts'
import { getRoomState } from './room-state-store.ts'

/** So long, whoever saves a map waits for a room that says nothing. */
const patience = 2000

/**
 * Sends a map's file to the room, which gives it to whoever sees the map. One that can't get there now follows its map later,
 * from this device. Outside a room there is nothing to do.
 */
export async function uploadMapAsset(bundle: MapAssetBundle, progress?: (text: string) => void): Promise<void> {
  if (!getRoomState().joined) return
  const { sendMapAsset } = await loadMapTransfer()
  const isKept = (await keptMapAssets()).has(bundle.manifest.id)
  let isHeard = false
  const tell = (text: string) => {
    isHeard = true
    progress?.(text)
  }
  const sent = sendMapAsset(bundle, tell).catch((error: unknown) => {
    if (error instanceof Refusal || !isKept) throw error
  })
  const silence = new Promise((done) => setTimeout(done, patience)).then(() => (isKept && !isHeard ? undefined : sent))
  await Promise.race([sent, silence])
}

/** The file that a map names: from this device, or else from the room. */
export async function loadMapAsset(mapId: string, media: MapMediaRef): Promise<MapAssetBundle> {
  const kept = await readCachedMapAsset(media.id)
  if (kept?.manifest.sha256 === media.sha256) return kept
  must(getRoomState().joined, missingOriginal)
  return isGuestSession() ? fetchOnce(mapId, media) : fetchFromRoom(mapId, media)
}

const fetchFromRoom = async (mapId: string, media: MapMediaRef) => (await loadMapTransfer()).fetchMapAsset(mapId, media)

/** The files that a player's window fetched last. It keeps nothing on the device, and the same map is opened often. */
const latest = new Map<string, Promise<MapAssetBundle>>()
const mostLatest = 4

function fetchOnce(mapId: string, media: MapMediaRef): Promise<MapAssetBundle> {
  const { sha256 } = media
  const file = latest.get(sha256) ?? fetchFromRoom(mapId, media)
  latest.delete(sha256)
  latest.set(sha256, file)
  file.catch(() => latest.delete(sha256))
  const [longestAgo] = latest.keys()
  if (latest.size > mostLatest && longestAgo !== undefined) latest.delete(longestAgo)
  return file
}
