import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { mapAssetBlob } from '#contract/maps/map-asset.ts'
import { failureText } from '#platform/failure-text.ts'
import { getSnapshot } from '#ledger/snapshot.ts'
import { mapPresentationRaster } from '#maps/media/map-preview.ts'
import { audienceView } from '#maps/sight/audience-view.ts'
import { findById } from '#model/base/index-of-id.ts'
import { refuse } from '#model/base/refusal.ts'
import type { MapMediaRef } from '#model/records/world/map-media.ts'
import { isStillOpen, mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { loadMapAsset } from '#rooms/map-assets.ts'

export interface WantedPicture {
  mapId: string
  /** The map's own file; none where it hides something, and what the party sees has to be drawn. */
  media: MapMediaRef | undefined
  revision: number
  drawing: number | undefined
  coveredRevision: number | undefined
}

interface ShownPicture extends WantedPicture {
  image: string
  error: string
  /** How long it may still be seen once it shows something that was covered. */
  patience: number
}

/** So long the table sees what has just been covered: else the screen would go dark with every stroke of the fog. */
const longestLookBack = 2500

/**
 * The map's picture, small enough to be sent. The DM's window draws it, with or without a connection. Until the next one is
 * there, the table goes on seeing the last one, but not for long what was covered since.
 */
export function useDisplayPicture(wanted: WantedPicture | undefined): { image?: string; error: string } {
  const [shown, setShown] = useState<ShownPicture>()
  /** One after the other: while the DM paints on, only the newest state is worth drawing. */
  const last = useRef<Promise<unknown>>(undefined)
  const { mapId, media, revision, drawing } = wanted ?? {}
  const isOpenStill = useEffectEvent((picture: WantedPicture) => isOpenFor(wanted, picture))
  const load = useEffectEvent(async (leftAt: () => number | undefined) => {
    if (!wanted) return
    const earlier = last.current
    const loading = (async () => {
      await earlier
      if (leftAt() !== undefined) return
      const failed = 'Player map could not update. It remains concealed.'
      const loaded = await pictureOf(wanted).catch((fault: unknown) => ({
        image: '',
        error: failureText(fault, failed),
      }))
      const patience = (leftAt() ?? performance.now()) + longestLookBack - performance.now()
      const drawn = { ...wanted, error: '', ...loaded, patience }
      // While the DM covers on, each picture is a little behind. One that only opens something may have been a mistake.
      const isBehind = patience > 0 && wanted.coveredRevision === wanted.revision
      if (isBehind || isOpenStill(drawn)) setShown(drawn)
    })()
    last.current = loading
    await loading
  })
  useEffect(() => {
    let leftAt: number | undefined
    void load(() => leftAt)
    return () => {
      leftAt = performance.now()
    }
  }, [mapId, media?.id, media?.sha256, revision, drawing])

  const isOpen = isOpenFor(wanted, shown)
  const [overdue, setOverdue] = useState<ShownPicture>()
  useEffect(() => {
    if (isOpen) return undefined
    const timer = setTimeout(setOverdue, shown?.patience, shown)
    return () => {
      clearTimeout(timer)
      setOverdue(undefined)
    }
  }, [isOpen, shown])
  // An open map has a picture of its own to begin with.
  const isHeld = overdue !== shown && wanted?.media === undefined && wanted?.mapId === shown?.mapId
  if (!shown || !(isOpen || isHeld)) return { error: '' }
  return { ...(shown.image && { image: shown.image }), error: shown.error }
}

/** Whether a picture is of what is wanted, and shows nothing that was covered since. */
function isOpenFor(wanted: WantedPicture | undefined, picture: WantedPicture | undefined): boolean {
  if (!wanted || wanted.mapId !== picture?.mapId || wanted.media?.sha256 !== picture.media?.sha256) return false
  return isStillOpen(wanted, picture)
}

async function pictureOf({
  mapId,
  media,
}: WantedPicture): Promise<Pick<ShownPicture, 'image'> & { revision?: number }> {
  if (media) {
    const asset = await loadMapAsset(mapId, media)
    // A film is shown by its first picture.
    if (media.mime.startsWith('video/')) return { image: asset.manifest.preview }
    return { image: await mapPresentationRaster(await mapAssetBlob(asset), 'white') }
  }
  const { table } = getSnapshot()
  const map = findById(readWorld(table?.journal.world).maps, mapId)
  if (!table || !map) return refuse('This map is unavailable.')
  const drawn = await audienceView(table, map, 'party').draw()
  const image = await mapPresentationRaster(await mapAssetBlob(drawn))
  return { image, revision: mapTabletopSettings(map).revision }
}
