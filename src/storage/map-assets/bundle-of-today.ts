import {
  cutMapFile,
  type MapAssetBundle,
  mapAssetManifestSchema,
  mostMapBytes,
  partLength,
  verifyMapAsset,
} from '#contract/maps/map-asset.ts'
import { z } from '#model/base/schema.ts'
import type { MapMediaRef } from '#model/records/world/map-media.ts'

/** A map's file as earlier versions and their backups may have it: cut otherwise, and with less told about it. */
export const earlierBundleSchema = z.object({
  manifest: z.looseObject({ id: z.string().min(1), bytes: z.int().min(1).max(mostMapBytes), sha256: z.string() }),
  parts: z.array(z.object({ index: z.int().min(0), base64: z.string() })).min(1),
})

/**
 * The same file as it is kept today, or nothing where nobody could say what it shows. `media` is what a map tells of it.
 * A damaged one is refused.
 */
export async function bundleOfToday(
  { manifest, parts }: z.infer<typeof earlierBundleSchema>,
  media?: MapMediaRef,
): Promise<MapAssetBundle | undefined> {
  const pieces = await verifyMapAsset({ manifest, parts })
  const { bytes } = manifest
  const whole =
    mapAssetManifestSchema.safeParse(manifest).data ??
    (media && { ...media, purpose: 'original', bytes, preview: noPreview })
  const isCutAlike = parts.every(({ index, base64 }) => base64.length === partLength(bytes, index))
  return whole && { manifest: whole, parts: isCutAlike ? parts : (await cutMapFile(new Blob(pieces))).parts }
}

/** One pixel. */
const noPreview = 'data:image/webp;base64,UklGRhoAAABXRUJQVlA4TA0AAAAvAAAAEAcQERGIiP4HAA=='
