import { z } from '../../base/schema.ts'
import { between, quantity, trimmed } from '../fields.ts'
import { itemUsesSchema } from '../items/item-uses.ts'
import { attunementText, unidentifiedCoverSchema } from '../items/unidentified-cover.ts'
import { encounterId, encounterNotes } from './combatant.ts'

/** Something that an encounter leaves behind. */
export const encounterLootSchema = z.object({
  id: encounterId.min(1),
  name: trimmed(1, 120),
  quantity,
  unitCopper: between(0, 1_000_000),
  notes: encounterNotes,
  catalogId: encounterId,
  /** As what merchants buy it; without one, it is general goods. */
  category: z.string().max(80).optional(),
  /** The loot table that it was rolled on. */
  sourceTableId: encounterId.default(''),
  /** Who receives it; empty until that is decided. */
  purseId: encounterId,
  /** It goes into the treasure pool instead. */
  pool: z.boolean().optional(),
  unidentified: unidentifiedCoverSchema.optional(),
  uses: itemUsesSchema.optional(),
  requiresAttunement: attunementText.optional(),
})

export type EncounterLoot = z.infer<typeof encounterLootSchema>

export const encounterLootTableSchema = z
  .object({
    id: encounterId.min(1),
    name: trimmed(1, 120),
    entries: z
      .array(z.object({ weight: between(1, 1000), loot: encounterLootSchema }))
      .min(1)
      .max(100),
    /** The place of the entry that was rolled or chosen. */
    selected: between(0, 99).nullable(),
  })
  .refine(({ selected, entries }) => selected === null || selected < entries.length, 'Choose an existing loot result.')

export type EncounterLootTable = z.infer<typeof encounterLootTableSchema>

export function newLootRow(id: string): EncounterLoot {
  return { id, name: 'Treasure', quantity: 1, unitCopper: 0, notes: '', catalogId: '', sourceTableId: '', purseId: '' }
}
