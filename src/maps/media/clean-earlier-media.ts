import { createMapAssetBundle, mapAssetBlob, mapMediaRef } from '#contract/maps/map-asset.ts'
import { runForCampaign } from '#ledger/run.ts'
import { getWholeTable } from '#ledger/snapshot.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { uploadMapAsset } from '#rooms/map-assets.ts'
import { cacheMapAsset, changePlainAssets, readCachedMapAsset } from '#storage/map-assets/kept-map-assets.ts'
import { withoutMetadata } from './without-metadata.ts'

/**
 * Earlier versions kept a photo or film of a map with all that its file tells, and players get it. This device looks through
 * each that it has once, and changes it for the picture alone.
 */
export async function cleanEarlierMedia(signal: AbortSignal): Promise<void> {
  const plain = await changePlainAssets()
  for (const { id: mapId, tabletop } of readWorld(getWholeTable()?.journal.world).maps) {
    const media = tabletop?.media
    const kept = media && !plain.has(media.id) && !signal.aborted && (await readCachedMapAsset(media.id))
    if (!kept) continue
    const file = await mapAssetBlob(kept)
    const picture = withoutMetadata(new Uint8Array(await file.arrayBuffer()), media.mime)
    const { manifest, parts } = await createMapAssetBundle(picture, kept.manifest)
    const isPlain = manifest.sha256 === media.sha256
    if (!isPlain) {
      await cacheMapAsset({ manifest, parts })
      await uploadMapAsset({ manifest, parts })
      const settings = { ...tabletop, media: mapMediaRef(manifest) }
      await runForCampaign({ kind: 'map-tabletop', mapId, before: tabletop, settings })
    }
    await changePlainAssets([isPlain ? media.id : manifest.id])
  }
}
