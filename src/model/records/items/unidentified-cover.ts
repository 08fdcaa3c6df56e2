import { z } from '../../base/schema.ts'
import { copper, id, weight } from '../fields.ts'

export const attunementText = z.string().trim().min(1).max(200)

/** What players are told about an item whose truth only the DM knows. */
export const unidentifiedCoverSchema = z.strictObject({
  name: z.string().trim().min(1).max(160),
  description: z.string().max(4000).optional(),
  /** Absent: players are told no value. */
  value: copper.optional(),
  category: z.string().trim().min(1).max(80).optional(),
  requiresAttunement: attunementText.optional(),
  weight: weight.optional(),
  /** Holdings that merged into this one: what was written about them stays covered. */
  ids: z.array(id).max(50).optional(),
})

export type UnidentifiedCover = z.infer<typeof unidentifiedCoverSchema>
