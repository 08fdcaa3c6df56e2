import { clamp } from '#model/base/clamp.ts'
import type { MapMediaRef } from '#model/records/world/map-media.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import type { UniversalVttImport } from './universal-vtt.ts'

/**
 * A map with another picture. The anchors told where the old one had its names; the DM's own marks and tokens stay.
 * `scene` is what came with the picture, if anything did: it is for the DM to look at first.
 */
export function withNewPicture(
  map: MapRecord,
  { image, media }: { image: string; media: MapMediaRef },
  scene?: Pick<UniversalVttImport, 'grid' | 'settings'>,
): MapRecord {
  const settings = scene?.settings ?? mapTabletopSettings(map)
  return {
    ...map,
    image,
    anchors: [],
    tabletop: { ...settings, media, frames: [] },
    // Distances are measured on the picture.
    ...(map.scale && { scale: { ...map.scale, aspect: clamp(media.width / media.height, 0.01, 100) } }),
    ...(scene && { visible: false, grid: scene.grid, type: 'battle' }),
  }
}
