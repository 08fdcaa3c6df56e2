import { z } from '../../base/schema.ts'
import { barterAttemptSchema } from './npc-barter-attempt.ts'
import { npcBarterRulesSchema } from './npc-barter-rules.ts'

/** The campaign's bartering with NPCs: the rules, and every offer made. */
export const npcBarterStateSchema = z.strictObject({
  rules: npcBarterRulesSchema.prefault({}),
  revision: z.int().min(0).default(0),
  attempts: z.array(barterAttemptSchema).max(50_000).default([]),
})

export type NpcBarterState = z.infer<typeof npcBarterStateSchema>
