import { useEffect, useEffectEvent, useState } from 'react'
import { mapAssetBlob } from '#contract/maps/map-asset.ts'
import { failureText } from '#ledger/run.ts'
import { mapPresentationRaster } from '#maps/media/map-preview.ts'
import type { MapMediaRef } from '#model/records/world/map-media.ts'
import { loadMapAsset } from '#rooms/map-assets.ts'

export interface WantedPicture {
  mapId: string
  /** Missing while the DM's device still draws what the party sees. */
  media: MapMediaRef | undefined
  /** The map hides something: this is a drawing of what the party sees. */
  isCovered: boolean
}

interface ShownPicture extends WantedPicture {
  image: string
  error: string
}

/**
 * The map's large picture, small enough to be sent. While the party's sight changes, the table goes on seeing the last
 * drawing until the next one is there, as players do: else the screen would go dark with every stroke of the fog.
 */
export function useDisplayPicture(wanted: WantedPicture | undefined): { image?: string; error: string } {
  const [shown, setShown] = useState<ShownPicture>()
  const { mapId, media } = wanted ?? {}
  const load = useEffectEvent(async (isLeft: () => boolean) => {
    if (!wanted?.media) return
    const finish = (image: string, error: string) => {
      if (!isLeft()) setShown({ ...wanted, image, error })
    }
    try {
      finish(await pictureOf(wanted.mapId, wanted.media), '')
    } catch (fault) {
      finish('', failureText(fault, 'Player map could not update. It remains concealed.'))
    }
  })
  useEffect(() => {
    let isLeft = false
    void load(() => isLeft)
    return () => {
      isLeft = true
    }
  }, [mapId, media?.id, media?.sha256])
  if (!wanted || !shown || shown.mapId !== mapId) return { error: '' }
  const isCurrent = shown.media?.sha256 === media?.sha256
  if (!isCurrent && !(shown.isCovered && wanted.isCovered)) return { error: '' }
  return { ...(shown.image && { image: shown.image }), error: shown.error }
}

async function pictureOf(mapId: string, media: MapMediaRef): Promise<string> {
  const asset = await loadMapAsset(mapId, media)
  // A film is shown by its first picture.
  if (media.mime.startsWith('video/')) return asset.manifest.preview
  return mapPresentationRaster(await mapAssetBlob(asset))
}
