import { z } from '../base/schema.ts'

/** From none to the worst; the roads' usual state is 1. */
const condition = z.number().min(0).max(2)

/**
 * How the whole world's prices stand. A stored realm may lack fields, and the price rules read it through
 * `normalizeRealm`; the schema is for a realm that travels inside a season's proposal.
 */
export const realmConditionsSchema = z.strictObject({
  inflation: z.number().min(0.5).max(2.5),
  scarcity: z.number().min(0).max(2),
  gpDollars: z.number().min(25).max(2000),
  season: z.int().min(0).max(4),
  shortage: condition,
  war: condition,
  plague: condition,
  roads: condition,
})

export type RealmConditions = z.infer<typeof realmConditionsSchema>
