import { type MapAssetBundle, verifyMapAsset } from '#contract/maps/map-asset.ts'
import { must } from '#model/base/refusal.ts'
import { openCampaignDb } from '../db/campaign-db.ts'
import { idbRequest, idbTransaction } from '../db/idb.ts'
import { readStoredSeat } from '../device/seat.ts'
import { getActiveCampaignId } from '../state/active-campaign.ts'

const prefix = 'map-asset:'

/** A map's file as the campaign's database keeps it. */
export function mapAssetRecord(bundle: MapAssetBundle) {
  return { id: `${prefix}${bundle.manifest.id}`, bundle }
}

/** Keeps a map's file on the DM's device, for play without a connection. */
export async function cacheMapAsset(bundle: MapAssetBundle): Promise<void> {
  const campaignId = getActiveCampaignId()
  must(isDm(), 'Only the DM keeps map originals for offline play.')
  await verifyMapAsset(bundle)
  const db = await openCampaignDb()
  must(campaignId === getActiveCampaignId() && isDm(), 'The campaign changed before the map could be cached.')
  const transaction = db.transaction('meta', 'readwrite')
  transaction.objectStore('meta').put(mapAssetRecord(bundle))
  await idbTransaction(transaction, 'The map could not be saved for offline play.')
}

function isDm(): boolean {
  return readStoredSeat().role === 'dm'
}

export const missingOriginal = "This map's original is missing. Restore a complete backup or reconnect to its campaign."

/** A map's file, if this is the DM's device: whoever has been handed it sees there what the maps name. */
export async function readCachedMapAsset(assetId: string): Promise<MapAssetBundle | undefined> {
  const meta = (await openCampaignDb()).transaction('meta').objectStore('meta')
  const kept = await idbRequest<{ bundle: MapAssetBundle } | undefined>(meta.get(`${prefix}${assetId}`))
  return kept?.bundle
}

/** The ids of all files that this device keeps, without reading any. */
export async function keptMapAssets(): Promise<Set<string>> {
  const meta = (await openCampaignDb()).transaction('meta').objectStore('meta')
  const keys = (await idbRequest(meta.getAllKeys())).map(String)
  return new Set(keys.filter((key) => key.startsWith(prefix)).map((key) => key.slice(prefix.length)))
}
