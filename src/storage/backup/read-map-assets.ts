import {
  type MapAssetBundle,
  mapAssetManifestSchema,
  mapAssetParts,
  mostMapBytes,
  partLength,
  verifyMapAsset,
} from '#contract/maps/map-asset.ts'
import { must, refuse } from '#model/base/refusal.ts'
import { z } from '#model/base/schema.ts'
import type { MapMediaRef } from '#model/records/world/map-media.ts'
import { collectMapMedia } from '../map-assets/collect-map-media.ts'
import type { ReadBackup } from './parse-backup.ts'

/** Earlier backups may have the files cut otherwise, and tell less about them. */
const storedBundleSchema = z.object({
  manifest: z.looseObject({ id: z.string().min(1), bytes: z.int().min(1).max(mostMapBytes), sha256: z.string() }),
  parts: z.array(z.object({ index: z.int().min(0), base64: z.string() })).min(1),
})

/** The files of a backup's maps, all of them and undamaged. */
export async function readMapAssets({ file, table }: ReadBackup): Promise<MapAssetBundle[]> {
  const stored = z.array(storedBundleSchema).safeParse(file.mapAssets ?? []).data ?? refuse(damaged)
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
  for (const bundle of stored) bundles.push(...(await wholeBundle(bundle, media.get(bundle.manifest.id))))
  return bundles
}

const damaged = 'A map in this backup is damaged. The campaign was not changed.'

/** The bundle as it is kept today, or none of a file that no map needs and that nobody could show. */
async function wholeBundle(
  { manifest, parts }: z.infer<typeof storedBundleSchema>,
  media: MapMediaRef | undefined,
): Promise<MapAssetBundle[]> {
  const bytes = await verifyMapAsset({ manifest, parts }).catch(() => refuse(damaged))
  const isCutAlike = parts.every(({ index, base64 }) => base64.length === partLength(bytes.length, index))
  const whole =
    mapAssetManifestSchema.safeParse(manifest).data ??
    (media && { ...media, purpose: 'original', bytes: bytes.length, preview: noPreview })
  return whole ? [{ manifest: whole, parts: isCutAlike ? parts : await mapAssetParts(bytes) }] : []
}

/** One pixel. */
const noPreview = 'data:image/webp;base64,UklGRhoAAABXRUJQVlA4TA0AAAAvAAAAEAcQERGIiP4HAA=='
