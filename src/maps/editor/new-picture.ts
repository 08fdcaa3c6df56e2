import { clamp } from '#model/base/clamp.ts'
import type { MapGrid } from '#model/records/world/map-grid.ts'
import type { MapMediaRef } from '#model/records/world/map-media.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { mostSquares } from '#model/rules/maps/geometry.ts'
import { mapOnNextPicture, type PicturePlace } from '#model/rules/maps/picture-place.ts'
import type { UniversalVttImport } from './universal-vtt.ts'

type Size = Pick<MapMediaRef, 'width' | 'height'>

interface PictureOrigin {
  /** What came with the picture: it is for the DM to look at first. */
  scene?: Pick<UniversalVttImport, 'grid' | 'settings'>
  /** Where the last picture lies on this one, with all that stands on it. */
  lastPicture?: PicturePlace | undefined
}

/**
 * A map with another picture. The anchors told where the old one had its names; the DM's own marks and tokens stay.
 */
export function withNewPicture(
  map: MapRecord,
  { image, media }: { image: string; media: MapMediaRef },
  { scene, lastPicture }: PictureOrigin = {},
): MapRecord {
  const placed = lastPicture ? mapOnNextPicture(map, lastPicture) : map
  const settings = scene?.settings ?? mapTabletopSettings(placed)
  const { grid } = placed
  return {
    ...placed,
    image,
    anchors: [],
    tabletop: { ...settings, media, frames: [] },
    // Distances are measured on the picture.
    ...(placed.scale && { scale: { ...placed.scale, aspect: clamp(media.width / media.height, 0.01, 100) } }),
    ...(grid && !lastPicture && { grid: withFittingRows(grid, mapTabletopSettings(map).media, media) }),
    ...(scene && { visible: false, grid: scene.grid, type: 'battle' }),
  }
}

/** Squares as they were, as many down as there is room for on a picture of other proportions. */
function withFittingRows(grid: MapGrid, last: Size | undefined, next: Size): MapGrid {
  // What nobody measured had squares that were square.
  const before = last ? last.width / last.height : grid.columns / grid.width / (grid.rows / grid.height)
  const room = (grid.rows * before) / (next.width / next.height)
  if (Math.abs(room / grid.rows - 1) < 0.01) return grid
  const rows = clamp(Math.floor(room + 1e-6), 1, mostSquares)
  return { ...grid, rows, height: Math.min(1 - grid.y, (grid.height * rows) / room) }
}
