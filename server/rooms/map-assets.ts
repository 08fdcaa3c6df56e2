import type { MapAssetAnswer } from '#contract/rooms/room-answers.ts'
import type { RoomInput } from '#contract/rooms/room-inputs.ts'
import { admitSeat, roomOf } from './admit-seat.ts'
import { viewOf } from './seat-view.ts'
import type { RoomService } from './room-service.ts'
import { assertDm } from './seats.ts'
import { mapFile, shownMedia } from './shown-media.ts'
import {
  beginMapAsset,
  completeMapAsset,
  missingMapAssets,
  readMapAssetManifest,
  readMapAssetParts,
  saveMapAssetParts,
} from './store/map-assets.ts'
import { assertSpaceInAccount } from './store/space-of-account.ts'

/**
 * Takes the files of maps from the DM's device, and gives them to whoever sees the maps. The DM gets all of them: ended
 * sessions name some that no map has any longer.
 */
export async function answerMapAssets(
  service: RoomService,
  { request, ...credential }: RoomInput<'mapAssets'>,
): Promise<MapAssetAnswer> {
  const { room, seat } = await roomOf(service, await admitSeat(service, credential))
  const { db } = service
  const { code } = room
  if ('mapId' in request) {
    const { action, mapId, assetId } = request
    if (seat.role !== 'dm' && !shownMedia(seat, viewOf(room, seat)).has(mapFile(mapId, assetId))) return {}
    if (action === 'read') return { parts: await readMapAssetParts(db, code, request) }
    const manifest = await readMapAssetManifest(db, code, assetId)
    return manifest ? { manifest } : {}
  }
  assertDm(seat)
  if (request.action === 'missing') return { missing: await missingMapAssets(db, code) }
  if (request.action === 'begin')
    return beginMapAsset(db, code, request.manifest, (bytes) => assertSpaceInAccount(db, code, bytes))
  await (request.action === 'parts'
    ? saveMapAssetParts(db, code, request)
    : completeMapAsset(db, code, request.assetId))
  return {}
}
