import { z } from '../../base/schema.ts'
import { fraction, id } from '../fields.ts'

export const travelEnvironments = [
  'Roads',
  'Wilderness',
  'River',
  'Sea',
  'Coast',
  'Underground',
  'Dungeon',
  'Settlement',
  'Other',
] as const

export const wildernessBiomes = [
  'Forest',
  'Grassland',
  'Desert',
  'Mountains',
  'Hills',
  'Swamp',
  'Arctic',
  'Tundra',
  'Jungle',
  'Savanna',
  'Coastal',
  'Underdark',
] as const

/** The ground that a party stands on or crosses. */
export const terrain = {
  environment: z.enum(travelEnvironments),
  biome: z.enum(wildernessBiomes).optional(),
}

interface Terrain {
  environment: (typeof travelEnvironments)[number]
  biome?: (typeof wildernessBiomes)[number]
}

export const lacksBiome = ({ environment, biome }: Terrain) => environment === 'Wilderness' && !biome
export const strayBiome = ({ environment, biome }: Terrain) => environment !== 'Wilderness' && biome !== undefined

/** Where the party is when it stands at no place of the campaign. */
export const partyPositionSchema = z
  .strictObject({
    x: fraction.optional(),
    y: fraction.optional(),
    mapId: id.optional(),
    ...terrain,
    description: z.string().trim().max(200),
  })
  .refine(
    ({ x, y, mapId }) => new Set([x === undefined, y === undefined, mapId === undefined]).size === 1,
    'Party map coordinates must be complete.',
  )
  .refine((position) => !lacksBiome(position), 'Choose a wilderness biome.')
  .refine((position) => !strayBiome(position), 'Biomes apply to wilderness positions.')

export type PartyPosition = z.infer<typeof partyPositionSchema>
