import { z } from '../../base/schema.ts'
import { storedId } from '../fields.ts'
import { ledgerLineSchema } from '../ledger/ledger-line.ts'

/**
 * What a player's copy lacks to count what everybody in the party received: the others' lines of loot, and which splits
 * were paid by a party fund.
 */
export const fairnessExtensionSchema = z.object({
  v: z.literal(1),
  party: z.array(z.object({ id: storedId, name: z.string() })),
  lines: z.array(ledgerLineSchema),
  /** By the id of a split, what kind of purse paid it. */
  sources: z.record(z.string(), z.enum(['fund', 'other'])).default({}),
})

export type FairnessExtension = z.infer<typeof fairnessExtensionSchema>
export type SplitSource = FairnessExtension['sources'][string]
