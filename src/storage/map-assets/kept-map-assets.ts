import {
  type MapAssetBundle,
  type MapAssetManifest,
  type MapAssetPart,
  partCount,
  partsAtOnce,
  verifyMapAsset,
} from '#contract/maps/map-asset.ts'
import { must } from '#model/base/refusal.ts'
import { openCampaignDb, readMeta } from '../db/campaign-db.ts'
import { idbRequest } from '../db/idb.ts'
import { writeMeta, writeTransaction } from '../db/write-transaction.ts'
import { readStoredSeat } from '../device/seat.ts'
import { getActiveCampaignId } from '../state/active-campaign.ts'
import { roomLink } from '../state/room-link.ts'
import { bundleOfToday } from './bundle-of-today.ts'

const prefix = 'map-asset:'
const partKey = (assetId: string, index: number) => `map-asset-part:${assetId}:${index}`

const mapAssetKeys = ({ id, bytes }: MapAssetManifest) => [
  `${prefix}${id}`,
  ...Array.from({ length: partCount(bytes) }, (_, index) => partKey(id, index)),
]

/** A map's file as the campaign's database keeps it: a record as large as the file would hold up the page. */
export function* mapAssetRecords({ manifest, parts }: MapAssetBundle) {
  yield { id: `${prefix}${manifest.id}`, manifest }
  for (const part of parts) yield { id: partKey(manifest.id, part.index), part }
}

/**
 * Keeps a map's file on the DM's device, for play without a connection. What players see is drawn there also while one
 * of them sits at it.
 */
export async function cacheMapAsset(bundle: MapAssetBundle): Promise<void> {
  const campaignId = getActiveCampaignId()
  const isPlayerView = bundle.manifest.purpose === 'render'
  const mayKeep = () => readStoredSeat().role === 'dm' || (isPlayerView && !roomLink().joined)
  must(mayKeep(), 'Only the DM keeps map originals for offline play.')
  await verifyMapAsset(bundle)
  must(campaignId === getActiveCampaignId() && mayKeep(), 'The campaign changed before the map could be cached.')
  const write = async (transaction: IDBTransaction) => {
    const meta = transaction.objectStore('meta')
    for (const record of mapAssetRecords(bundle)) await idbRequest(meta.put(record))
  }
  await writeTransaction(['meta'], write, 'The map could not be saved for offline play.')
}

export const missingOriginal = "This map's original is missing. Restore a complete backup or reconnect to its campaign."

/** A map's file, if this is the DM's device: whoever has been handed it sees there what the maps name. */
export async function readCachedMapAsset(assetId: string, db?: IDBDatabase): Promise<MapAssetBundle | undefined> {
  const meta = (db ?? (await openCampaignDb())).transaction('meta').objectStore('meta')
  const read = <Kept>(key: string) => idbRequest<Partial<Kept> | undefined>(meta.get(key))
  const kept = await read<{ manifest: MapAssetManifest; bundle: MapAssetBundle }>(`${prefix}${assetId}`)
  // Earlier versions kept it in one record.
  if (kept?.bundle) return bundleOfToday(kept.bundle)
  if (!kept?.manifest) return undefined
  const { manifest } = kept
  const [, ...keys] = mapAssetKeys(manifest)
  const parts: MapAssetPart[] = []
  // A few at a time: all of them would arrive at once, and hold up the page.
  for (let from = 0; from < keys.length; from += partsAtOnce) {
    const some = keys.slice(from, from + partsAtOnce).map((key) => read<{ part: MapAssetPart }>(key))
    parts.push(...(await Promise.all(some)).flatMap((record) => record?.part ?? []))
  }
  return { manifest, parts }
}

/** The ids of all files that this device keeps, without reading any. */
export async function keptMapAssets(): Promise<Set<string>> {
  const meta = await readMeta()
  const keys = (await idbRequest(meta.getAllKeys())).map(String)
  return new Set(keys.filter((key) => key.startsWith(prefix)).map((key) => key.slice(prefix.length)))
}

/** The files that tell nothing beside their picture, as far as this device has looked; `more` are added. */
export async function changePlainAssets(more: readonly string[] = []): Promise<ReadonlySet<string>> {
  return writeMeta(async (meta) => {
    const { ids = [] } = (await idbRequest<{ ids?: string[] } | undefined>(meta.get('map-assets-plain'))) ?? {}
    const known = new Set([...ids, ...more])
    if (more.length > 0) meta.put({ id: 'map-assets-plain', ids: [...known] })
    return known
  })
}

const minute = 60_000

/**
 * How long a file is kept that nothing names. Another window may be about to name what it has just drawn. A map comes back
 * with its file where its removal is taken back, and one that isn't saved yet may lie open for days.
 */
const patience = { render: minute, original: 7 * 24 * 60 * minute }

/** Forgets files of these purposes that nothing has named for long. `unnamed` are all that nothing names now. */
export async function forgetUnnamed(
  unnamed: ReadonlySet<string>,
  now: number,
  purposes: readonly MapAssetManifest['purpose'][],
): Promise<void> {
  await writeMeta(async (meta) => {
    const read = <Kept>(key: string) => idbRequest<Partial<Kept> | undefined>(meta.get(key))
    const { since = {} } = (await read<{ since: Record<string, number> }>('map-assets-unnamed')) ?? {}
    const left: Record<string, number> = {}
    for (const id of unnamed) {
      const unnamedAt = since[id] ?? now
      const kept = await read<{ manifest: MapAssetManifest; bundle: MapAssetBundle }>(`${prefix}${id}`)
      const manifest = kept?.manifest ?? kept?.bundle?.manifest
      if (!manifest) continue
      // The earliest ones don't say their purpose.
      const { purpose = 'original' } = manifest as Partial<MapAssetManifest>
      const isOld = purposes.includes(purpose) && now - unnamedAt >= patience[purpose]
      if (isOld) for (const record of mapAssetKeys(manifest)) meta.delete(record)
      else left[id] = unnamedAt
    }
    meta.put({ id: 'map-assets-unnamed', since: left })
  })
}
