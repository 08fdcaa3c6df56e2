/*
 * Adds a list of NPCs to the world with one command. `run` makes each of them through `createNpc`,
 * writes a single event for the lot and returns the fingerprint of the table from before the
 * import, which the client's `before` has to match.
 */
import { z } from '../../base/schema.ts'
import { countOf } from '../../base/text.ts'
import { npcImportDocumentSchema } from '../../records/npcs/npc-import-document.ts'
import { importedNpcId, npcImportFingerprint } from '../../rules/npcs/import-identity.ts'
import { defineCommand } from '../define-command.ts'
import { createNpc } from './create-npc.ts'

/** The DM brings a document of people for the world: all of them join it, or none. */
export const npcImport = defineCommand({
  kind: 'npc-import',
  schema: z.object({ before: z.string(), document: npcImportDocumentSchema }),
  describe: () => 'Import NPCs',
  terms: 'Locations or NPCs changed. Review a fresh import.',
  run(context, { id: commandId, document }) {
    // The position in the document goes into `importedNpcId`, so two entries with the same content
    // still differ in what their ids are made from.
    for (const [index, { copper, inventory, ...npc }] of document.npcs.entries())
      createNpc(context, { ...npc, id: importedNpcId(commandId, index, document) }, copper, inventory)
    context.writeEvent({ summary: `Imported ${countOf(document.npcs.length, 'non-party NPC')}.` })
    return npcImportFingerprint(context.before)
  },
})
