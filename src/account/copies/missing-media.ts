import type { MapAssetBundle } from '#contract/maps/map-asset.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapMediaRef } from '#model/records/world/map-media.ts'
import { collectMapMedia } from '#storage/map-assets/collect-map-media.ts'

export interface CompletedTable {
  mapAssets?: readonly MapAssetBundle[]
}

/** The files that the maps of a campaign and of its ended sessions name, without those that came with it. */
export async function missingMedia(table: object): Promise<MapMediaRef[]> {
  const { journal, mapAssets = [] } = table as Partial<CampaignTable> & CompletedTable
  const named = await collectMapMedia(journal?.world?.maps, journal?.reports, 'Too many nested campaign archives.')
  const missing = new Map(named.map(({ media }) => [media.id, media]))
  for (const { manifest } of mapAssets) missing.delete(manifest.id)
  return [...missing.values()]
}
