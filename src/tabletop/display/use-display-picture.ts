import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { mapAssetBlob } from '#contract/maps/map-asset.ts'
import { failureText } from '#ledger/run.ts'
import { getSnapshot } from '#ledger/snapshot.ts'
import { mapPresentationRaster } from '#maps/media/map-preview.ts'
import { audienceView } from '#maps/sight/audience-view.ts'
import { findById } from '#model/base/index-of-id.ts'
import { refuse } from '#model/base/refusal.ts'
import type { MapMediaRef } from '#model/records/world/map-media.ts'
import { isStillOpen, mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { useTakesLong } from '#platform/use-takes-long.ts'
import { loadMapAsset } from '#rooms/map-assets.ts'

export interface WantedPicture {
  mapId: string
  /** The map's own file; none where it hides something, and what the party sees has to be drawn. */
  media: MapMediaRef | undefined
  revision: number
  coveredAt: number | undefined
}

interface ShownPicture extends WantedPicture {
  image: string
  error: string
}

/** So long the table sees what has just been covered: else the screen would go dark with every stroke of the fog. */
const longestLookBack = 2000

/**
 * The map's picture, small enough to be sent. The DM's window draws it, with or without a connection. Until the next one is
 * there, the table goes on seeing the last one, but not for long what was covered since.
 */
export function useDisplayPicture(wanted: WantedPicture | undefined): { image?: string; error: string } {
  const [shown, setShown] = useState<ShownPicture>()
  /** One after the other: while the DM paints on, only the newest state is worth drawing. */
  const last = useRef<Promise<unknown>>(undefined)
  const { mapId, media, revision } = wanted ?? {}
  const load = useEffectEvent(async (isLeft: () => boolean) => {
    if (!wanted) return
    const earlier = last.current
    const loading = (async () => {
      await earlier
      if (isLeft()) return
      const failed = 'Player map could not update. It remains concealed.'
      const loaded = await pictureOf(wanted).catch((fault: unknown) => ({
        image: '',
        error: failureText(fault, failed),
      }))
      setShown({ ...wanted, error: '', ...loaded })
    })()
    last.current = loading
    await loading
  })
  useEffect(() => {
    let isLeft = false
    void load(() => isLeft)
    return () => {
      isLeft = true
    }
  }, [mapId, media?.id, media?.sha256, revision])

  const same = shown?.mapId === mapId && shown?.media?.sha256 === media?.sha256 ? shown : undefined
  const isOpen = wanted !== undefined && same !== undefined && isStillOpen(wanted, same)
  const isOverdue = useTakesLong(!isOpen, longestLookBack)
  if (!wanted || !same || (!isOpen && isOverdue)) return { error: '' }
  return { ...(same.image && { image: same.image }), error: same.error }
}

async function pictureOf({
  mapId,
  media,
}: WantedPicture): Promise<Pick<ShownPicture, 'image'> & { revision?: number }> {
  if (media) {
    const asset = await loadMapAsset(mapId, media)
    // A film is shown by its first picture.
    if (media.mime.startsWith('video/')) return { image: asset.manifest.preview }
    return { image: await mapPresentationRaster(await mapAssetBlob(asset)) }
  }
  const { table } = getSnapshot()
  const map = findById(readWorld(table?.journal.world).maps, mapId)
  if (!table || !map) return refuse('This map is unavailable.')
  const drawn = await audienceView(table, map, 'party').draw()
  const image = await mapPresentationRaster(await mapAssetBlob(drawn))
  return { image, revision: mapTabletopSettings(map).revision }
}
