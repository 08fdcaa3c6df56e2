import type { MapAssetBundle } from '#contract/maps/map-asset.ts'
import { must } from '#model/base/refusal.ts'
import type { NamedMedia } from '../map-assets/collect-map-media.ts'
import { missingOriginal, readCachedMapAsset } from '../map-assets/kept-map-assets.ts'

/** The files that a campaign's maps name, each once. `countIn` refuses what is too much for one backup. */
export async function mapBackupAssets(
  db: IDBDatabase,
  named: readonly NamedMedia[],
  countIn: (texts: readonly string[]) => void,
): Promise<MapAssetBundle[]> {
  const bundles: MapAssetBundle[] = []
  for (const { id, sha256 } of new Map(named.map(({ media }) => [media.id, media])).values()) {
    const bundle = await readCachedMapAsset(id, db)
    must(bundle?.manifest.sha256 === sha256, missingOriginal)
    countIn(bundle.parts.map(({ base64 }) => base64))
    bundles.push(bundle)
  }
  return bundles
}
