import { z } from '../../base/schema.ts'
import { copper, id, quantity, time } from '../fields.ts'
import { claimedBy, lootChoice, lootChoices } from './loot-claims.ts'
import { shownItemName } from './loot-notes.ts'

const lootMethods = ['manual', 'random', 'round-robin'] as const

/** One roller's results: ties are rolled again. */
export const lootRolls = z.array(z.int().min(1).max(100)).min(1).max(20)

/** How one pooled item was divided. */
const resolvedLotSchema = z.strictObject({
  holdingId: id,
  /** The party fund that held it. */
  fundId: id,
  name: shownItemName,
  poolQuantity: quantity,
  quantity,
  /** The shown value of one; 0 when it isn't known. */
  unitCopper: copper,
  /** The claims that competed; null when the DM chose. */
  tier: z.enum(['need', 'greed']).nullable(),
  claims: z.array(z.strictObject({ purseId: id, choice: lootChoice, at: time, by: claimedBy.optional() })).max(100),
  /** Who could have marked the item, but had not. */
  unmarked: z.array(id).max(100).default([]),
  rolls: z
    .array(z.strictObject({ purseId: id, d100: lootRolls }))
    .max(100)
    .default([]),
  awards: z
    .array(z.strictObject({ purseId: id, quantity, choice: z.enum([...lootChoices, 'dm']), holdingId: id }))
    .max(100),
  /** What stayed in the pool. */
  kept: z.int().min(0).max(100_000),
})

/** How items of the pool found their owners. */
export const lootResolutionSchema = z.strictObject({
  id,
  method: z.enum(lootMethods),
  rolls: z.enum(['server', 'local', 'manual']).optional(),
  lots: z.array(resolvedLotSchema).min(1).max(50),
  rotationAfter: id.optional(),
  /** A purse that the DM runs received something. */
  npc: z.boolean().optional(),
})

export type LootResolution = z.infer<typeof lootResolutionSchema>
