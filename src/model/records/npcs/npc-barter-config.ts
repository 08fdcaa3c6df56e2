import { z } from '../../base/schema.ts'
import { trimmed } from '../fields.ts'
import { barterLineKeys, barterModes, barterStances } from './npc-barter-words.ts'

/** One NPC's own way of bartering. What it leaves open follows the campaign's rules. */
export const npcBarterConfigSchema = z.strictObject({
  mode: z.enum(barterModes).optional(),
  stance: z.enum(barterStances).optional(),
  /** The only categories of goods that the NPC takes. */
  wants: z.array(trimmed(1, 80)).max(30).optional(),
  /** The NPC's own words; for a missing line, those usual for its stance. */
  lines: z.partialRecord(z.enum(barterLineKeys), trimmed(1, 500)).optional(),
})

export type NpcBarterConfig = z.infer<typeof npcBarterConfigSchema>
