/*
 * Holds the terrain fields that positions and journey legs spread into their schemas, and the two
 * tests that both refine with. Together the tests demand a biome for wilderness and forbid it
 * elsewhere.
 */
import { z } from '../../base/schema.ts'
import { trimmed } from '../fields.ts'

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

/** The land around the party, or along a leg of its way. */
export const surroundingsFields = {
  environment: z.enum(travelEnvironments),
  biome: z.enum(wildernessBiomes).optional(),
  description: trimmed(0, 200),
}

/**
 * Leaves out `description`, which is required in a position but optional in a leg, so both fit.
 */
export interface Surroundings {
  environment: (typeof travelEnvironments)[number]
  biome?: (typeof wildernessBiomes)[number]
}

export function lacksBiome({ environment, biome }: Surroundings): boolean {
  return environment === 'Wilderness' && biome === undefined
}

export function hasStrayBiome({ environment, biome }: Surroundings): boolean {
  return environment !== 'Wilderness' && biome !== undefined
}
