import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { characterSheetSchema } from '../../records/characters/character-sheet.ts'
import { type ImportedSheet, normalizeImportedSheet } from '../../records/characters/imported-sheet.ts'
import { id } from '../../records/fields.ts'
import { applyCharacterCommand } from '../../rules/characters/save-character.ts'
import { applyLegacySheet } from '../../rules/characters/save-legacy-sheet.ts'
import { canViewSheet } from '../../rules/party/can-view-sheet.ts'
import { defineCommand } from '../define-command.ts'

export const character = defineCommand({
  kind: 'character',
  forPlayers: true,
  needsConnection: true,
  schema: z.object({ purseId: id, before: characterSheetSchema, sheet: characterSheetSchema }),
  describe: ({ purseId }) => `Character sheet change · ${purseId}`,
  run(context, { id: changeId, purseId, before, sheet }) {
    if (context.actor.role === 'player') {
      const purse = context.shownPurse(purseId)
      const isOpen = purse && (purse.control !== 'npc' || canViewSheet(context.before, purse, context.actor))
      must(isOpen, 'This character sheet is unavailable.')
    }
    const save = { purseId, before, sheet, changeId, at: context.now }
    applyCharacterCommand(context.before, context.draft, context.actor, save)
    context.writeEvent({ summary: `Character sheet updated: ${context.find('purses', purseId)?.name}`, purseId })
  },
})

/** A sheet that came as a file, as texts. */
export const importedSheet = defineCommand({
  kind: 'sheet',
  forPlayers: true,
  schema: z.object({ sheet: z.unknown(), before: z.unknown().optional() }),
  run(context, { sheet, before }) {
    const sent: ImportedSheet = normalizeImportedSheet(sheet) ?? refuse('Invalid character sheet.')
    const baseline =
      before === undefined ? undefined : (normalizeImportedSheet(before) ?? refuse('Invalid character baseline.'))
    applyLegacySheet(context.before, context.draft, context.actor, sent, baseline)
  },
})
