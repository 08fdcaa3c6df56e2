import { numberText, readNumber } from '#model/base/money/read-number.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { scaleDistance } from '#model/rules/maps/measure.ts'

type Measured = Pick<MapRecord, 'grid' | 'scale'>

export const widestArea = 2

/** How wide a map's picture is, in the unit that is used on it; a map that isn't measured counts in percent. */
export function pictureWidth({ grid, scale }: Measured): { width: number; unit: string | undefined } {
  if (grid) return { width: (grid.feetPerTile * grid.columns) / grid.width, unit: 'ft' }
  if (scale) return { width: scaleDistance(scale, { x: 0, y: 0 }, { x: 1, y: 0 }), unit: scale.unit }
  return { width: 100, unit: undefined }
}

/** The radius as it is typed, to one decimal. */
export function radiusText(map: Measured, r: number): string {
  return numberText(Math.round(r * pictureWidth(map).width * 10) / 10)
}

/** What was typed as a share of the picture's width; nothing, unless it is a number above 0. */
export function readRadius(map: Measured, text: string): number | undefined {
  const r = (readNumber(text, { step: 'any' }).number ?? 0) / pictureWidth(map).width
  return r > 0 ? Math.min(widestArea, r) : undefined
}
