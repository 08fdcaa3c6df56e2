import { z } from '../../base/schema.ts'
import { allDistinct, between, trimmed } from '../fields.ts'
import { encounterId } from './combatant.ts'

/** The most experience that one award may give. */
export const maxXpAward = 1_000_000

const recipients = {
  purseIds: z
    .array(encounterId.min(1))
    .min(1, 'Choose at least one character.')
    .max(20)
    .refine(allDistinct, 'Choose each character once.'),
  /** What players read as the reason; without it, the encounter's name. */
  reason: trimmed(0, 120).optional(),
}

/** What the DM wants to give for an encounter. */
export const encounterXpRequestSchema = z.discriminatedUnion('unit', [
  z.strictObject({
    unit: z.literal('xp'),
    ...recipients,
    total: between(1, maxXpAward),
    /** Who gets what an even split leaves over; nobody when absent. */
    remainderTo: encounterId.min(1).nullable().optional(),
    /** One for each character, in their order, instead of an even split. */
    shares: z.array(between(0, maxXpAward)).max(20).optional(),
  }),
  z.strictObject({ unit: z.literal('milestone'), ...recipients }),
])

export type EncounterXpRequest = z.infer<typeof encounterXpRequestSchema>
