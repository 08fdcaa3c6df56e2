import {
  type MapAssetBundle,
  mapAssetManifestSchema,
  type MapAssetPart,
  partCount,
  partsAtOnce,
  verifyMapAsset,
} from '#contract/maps/map-asset.ts'
import type { SentTo } from '#contract/accounts/account-operations.ts'
import type { MapAssetAnswer } from '#contract/rooms/room-answers.ts'
import { parseOrRefuse, Refusal, refuse } from '#model/base/refusal.ts'
import type { MapMediaRef } from '#model/records/world/map-media.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import { type CompletedTable, missingMedia } from './missing-media.ts'

/*
 * The files of maps on their way between this device and the account, which keeps them beside its copies of campaigns.
 */

type MapAssetsInput = SentTo<'map-assets'>

/** The ended session that a file belongs to; without one, it belongs to the account's copies. */
type ArchivedRecord = MapAssetsInput['record']

const askArchive = (request: MapAssetsInput['request'], record?: ArchivedRecord): Promise<MapAssetAnswer> =>
  accountRequest('map-assets', { ...(record && { record }), request })

/** Gives the account a map's file, unless it has it. */
export async function uploadBackupMapAsset(bundle: MapAssetBundle): Promise<void> {
  await verifyMapAsset(bundle)
  const { manifest, parts } = bundle
  const { complete } = await askArchive({ action: 'begin', manifest })
  if (complete) return
  const { id: assetId } = manifest
  for (let from = 0; from < parts.length; from += partsAtOnce)
    await askArchive({ action: 'parts', assetId, parts: parts.slice(from, from + partsAtOnce) })
  await askArchive({ action: 'complete', assetId })
}

/** The account doesn't have the file any more, or has another one in its place. */
export class LostOriginal extends Refusal {}

const lost =
  'The original of a map in this copy is lost. Download the copy instead: Settings → Device backups → Import reads all the rest.'

export async function downloadArchivedMapAsset(
  { id: assetId, sha256 }: Pick<MapMediaRef, 'id' | 'sha256'>,
  record?: ArchivedRecord,
): Promise<MapAssetBundle> {
  const named = { assetId, mapId: 'archive' }
  const answer = await askArchive({ action: 'manifest', ...named }, record)
  if (!answer.manifest) throw new LostOriginal(lost)
  const manifest = parseOrRefuse(mapAssetManifestSchema, answer.manifest)
  if (manifest.sha256 !== sha256) throw new LostOriginal('The saved map identity changed. Keep the original backup.')
  const parts: MapAssetPart[] = []
  for (let from = 0; from < partCount(manifest.bytes); from += partsAtOnce) {
    const next = await askArchive({ action: 'read', ...named, from, count: partsAtOnce }, record)
    parts.push(
      ...(next.parts ?? refuse('A map of this copy could not be loaded completely. Nothing was changed; try again.')),
    )
  }
  const bundle = { manifest, parts }
  await verifyMapAsset(bundle)
  return bundle
}

/** A campaign, or an ended session, with the files of all maps that it names. */
export async function withArchivedMapAssets<Table extends object>(
  table: Table,
  record?: ArchivedRecord,
): Promise<Table & CompletedTable> {
  const mapAssets = [...((table as CompletedTable).mapAssets ?? [])]
  for (const media of await missingMedia(table)) mapAssets.push(await downloadArchivedMapAsset(media, record))
  return { ...table, ...(mapAssets.length > 0 && { mapAssets }) }
}
