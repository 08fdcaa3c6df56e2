import { deepFreeze } from '../../base/frozen.ts'
import type { Reader } from '../../base/reader.ts'
import { z } from '../../base/schema.ts'
import { id, time } from '../fields.ts'
import { sectionReader } from '../section-reader.ts'

export const lootChoices = ['need', 'greed', 'pass'] as const

export const lootChoice = z.enum(lootChoices)

/** Who marked it: the DM may do so for a character. */
export const claimedBy = z.enum(['player', 'dm'])

/** A character's mark on an item in the treasure pool; a new one takes its place. */
const poolClaimSchema = z.strictObject({
  holdingId: id,
  purseId: id,
  choice: lootChoice,
  at: time,
  by: claimedBy,
  commandId: id,
})

export type PoolClaim = z.infer<typeof poolClaimSchema>

export const lootClaimsSchema = z.strictObject({
  claims: z.array(poolClaimSchema).max(20_000).default([]),
  /** Who came last in a round-robin: the next one goes on from there. */
  rotation: z.strictObject({ lastPurseId: id }).optional(),
})

export type LootClaims = z.infer<typeof lootClaimsSchema>

const readStoredClaims = sectionReader(lootClaimsSchema)

/** Claims to be written to, with none yet. */
function emptyLootClaims(): LootClaims {
  return { claims: [] }
}

const noClaims = deepFreeze(emptyLootClaims())

/** The `lootClaims` section of the journal; an absent one has no claims. */
export const readLootClaims: Reader<LootClaims> = (value) => readStoredClaims(value ?? noClaims)
