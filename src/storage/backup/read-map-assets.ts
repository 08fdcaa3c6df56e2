/*
 * Turns the map assets of a parsed backup into bundles that can be stored, or refuses the backup
 * as a whole. Shape comes first, then unique ids, then the media that the journal's maps and
 * reports name. The bundles are converted after that, one at a time, and nothing is written here.
 */
import type { MapAssetBundle } from '#contract/maps/map-asset.ts'
import { must, refuse } from '#model/base/refusal.ts'
import { z } from '#model/base/schema.ts'
import { bundleOfToday, earlierBundleSchema } from '../map-assets/bundle-of-today.ts'
import { collectMapMedia } from '../map-assets/collect-map-media.ts'
import type { ReadBackup } from './parse-backup.ts'

const damaged = 'A map in this backup is damaged. The campaign was not changed.'

/** The files of a backup's maps, all of them and undamaged. */
export async function readMapAssets({ file, table }: ReadBackup): Promise<MapAssetBundle[]> {
  const stored = z.array(earlierBundleSchema).safeParse(file.mapAssets ?? []).data ?? refuse(damaged)
  // Manifests that share an id fall together under one key, so fewer keys than bundles means a
  // duplicate.
  const hashes = new Map(stored.map(({ manifest }) => [manifest.id, manifest.sha256]))
  must(hashes.size === stored.length, 'This backup contains duplicate map assets. The campaign was not changed.')
  const { world, reports } = table.journal
  const named = (await collectMapMedia(world?.maps, reports)).map(({ media }) => media)
  must(
    named.every(({ id, sha256 }) => hashes.get(id) === sha256),
    'This backup is missing map media. Export a complete backup from its original campaign before restoring.',
  )
  const media = new Map(named.map((each) => [each.id, each]))
  const bundles: MapAssetBundle[] = []
  for (const bundle of stored) {
    // Media that no map or report names is passed as undefined.
    const whole = await bundleOfToday(bundle, media.get(bundle.manifest.id)).catch(() => refuse(damaged))
    // No map names one of which nothing is known, and nobody could open it.
    if (whole) bundles.push(whole)
  }
  return bundles
}
