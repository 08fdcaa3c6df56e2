import { z } from '../../base/schema.ts'
import { fraction, id } from '../fields.ts'
import { hasStrayBiome, lacksBiome, surroundingsFields } from './surroundings.ts'

/** Where the party is while it is at no market location: out on the road, on a map or only in words. */
export const partyPositionSchema = z
  .strictObject({
    x: fraction.optional(),
    y: fraction.optional(),
    mapId: id.optional(),
    ...surroundingsFields,
  })
  .refine(
    ({ x, y, mapId }) => new Set([x, y, mapId].map((part) => part === undefined)).size === 1,
    'Party map coordinates must be complete.',
  )
  .refine((position) => !lacksBiome(position), 'Choose a wilderness biome.')
  .refine((position) => !hasStrayBiome(position), 'Biomes apply to wilderness positions.')

export type PartyPosition = z.infer<typeof partyPositionSchema>

/** "Wilderness · Forest · By the old mill". */
export function partyPositionLabel(position: PartyPosition | undefined): string {
  return [position?.environment, position?.biome, position?.description].filter(Boolean).join(' · ')
}
