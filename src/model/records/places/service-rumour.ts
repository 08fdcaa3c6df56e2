import { z } from '../../base/schema.ts'
import { copper, id, trimmed } from '../fields.ts'

/** Something that a provider tells for a price. */
export const serviceRumourSchema = z.strictObject({
  id,
  /** What everybody reads before buying. */
  teaser: trimmed(1, 300),
  text: trimmed(1, 2000).optional(),
  priceCopper: copper,
  /** Who buys it only once: each character, or the whole party. */
  once: z.enum(['character', 'party']),
  buyers: z.array(id).max(1000).optional(),
  /** Only in a player's copy, in place of text and buyers: which of their own characters know it, and whether the party does. */
  boughtBy: z.array(id).max(100).optional(),
  boughtByParty: z.boolean().optional(),
})

export type ServiceRumour = z.infer<typeof serviceRumourSchema>
