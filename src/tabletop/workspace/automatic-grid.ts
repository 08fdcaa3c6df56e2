import { refuse } from '#model/base/refusal.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { defaultGridForImage, settingsOnGrid } from '#model/rules/maps/geometry.ts'

/** Gives a map squares for tokens to stand on, without anybody seeing them, unless it has some. */
export async function withAutomaticGrid(map: MapRecord): Promise<MapRecord> {
  if (map.grid) return map
  // Where there is a file, the campaign has only a small preview of it.
  const size = mapTabletopSettings(map).media ?? (await readImageSize(map.image))
  const grid = defaultGridForImage(size, map)
  return { ...map, grid, tabletop: { ...settingsOnGrid(grid, map), snap: false, gridHidden: true } }
}

async function readImageSize(address: string): Promise<{ width: number; height: number }> {
  const image = new Image()
  image.src = address
  await image.decode().catch(() => refuse('The map image could not be read. Try again once it has loaded.'))
  return { width: image.naturalWidth, height: image.naturalHeight }
}
