import type { MapAssetBundle } from '#contract/maps/map-asset.ts'
import { must } from '#model/base/refusal.ts'
import type { MapMediaRef } from '#model/records/world/map-media.ts'
import { missingOriginal, readCachedMapAsset } from '#storage/map-assets/kept-map-assets.ts'
import { loadMapTransfer } from './resume-room.ts'
import { getRoomState } from './room-state-store.ts'

/** Sends a map's file to the room, which gives it to whoever sees the map. Outside a room there is nothing to do. */
export async function uploadMapAsset(bundle: MapAssetBundle, progress?: (text: string) => void): Promise<void> {
  if (getRoomState().joined) await (await loadMapTransfer()).sendMapAsset(bundle, progress)
}

/** The file that a map names: from this device, or else from the room. */
export async function loadMapAsset(mapId: string, media: MapMediaRef): Promise<MapAssetBundle> {
  const kept = await readCachedMapAsset(media.id)
  if (kept?.manifest.sha256 === media.sha256) return kept
  must(getRoomState().joined, "This map's original is missing. Restore a complete backup or reconnect to its campaign.")
  return (await loadMapTransfer()).fetchMapAsset(mapId, media)
}
