import { z } from '../../base/schema.ts'
import { dmOnly, told } from '../who-reads.ts'
import { id, time } from '../fields.ts'

/** The encounter whose loot an entry sums up. */
export const encounterLootProvenanceSchema = z.strictObject({
  kind: z.literal('encounter-loot'),
  encounterId: id,
  receiptId: z.string().min(1).max(120),
  sessionId: id.optional(),
})

export type EncounterLootProvenance = z.infer<typeof encounterLootProvenanceSchema>

/** The key under which an award has at most one entry. */
export function encounterLootKey(receiptId: string): string {
  return `encounter-loot:${receiptId}`
}

/** What somebody wrote into the campaign's journal. */
export const journalEntrySchema = z.object({
  id,
  at: time,
  authorId: id,
  /** The character it is written for; empty for none. */
  purseId: z.string(),
  /** Its name, once it has left the campaign. */
  writer: told(z.string().optional()),
  /** The seat that played the character then, where somebody else may play it by now. */
  seatId: dmOnly(id.optional()),
  visibility: z.enum(['dm', 'party', 'player']),
  title: z.string().max(100),
  text: z.string().max(12_000),
  /** Archived reports that it links to. */
  reportIds: z.array(id).default([]),
  provenance: encounterLootProvenanceSchema.optional(),
  questId: id.optional(),
})

export type JournalEntry = z.infer<typeof journalEntrySchema>
