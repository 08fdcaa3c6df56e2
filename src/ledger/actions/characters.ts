import { toast } from '#platform/toasts.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import type { ImportedSheet, SheetReading } from '#model/records/characters/imported-sheet.ts'
import type { EarlierCharacter } from '#storage/ops/character-edits.ts'
import { randomId } from '#contract/cryptography.ts'
import { assertDmTurn, assertOwnPurse } from '../guards.ts'
import { reportCommand, runEdit, runOwnEdit } from '../run.ts'
import { getSnapshot } from '../snapshot.ts'
import type { CommandFields, OnceOptions } from './action-input.ts'

export const characterActions = {
  awardXp: (fields: CommandFields<'xp-award'>, { commandId: id = randomId() }: OnceOptions = {}): Promise<boolean> => {
    const undo = () => {
      const events = getSnapshot().table?.journal.events ?? []
      const told = events.find((event) => event.award && event.id.startsWith(id))
      void characterActions.undoAward(told?.id ?? id)
    }
    return reportCommand(
      { kind: 'xp-award', id, ...fields },
      {
        guard: assertDmTurn,
        text: 'Award recorded.',
        pending: 'Award saved as pending. Check sync status.',
        fallback: 'The award could not be recorded.',
        undo,
      },
    )
  },

  /** By the event that tells of it, which comes along from the report of an ended session. */
  undoAward: (eventId: string, ended?: CommandFields<'xp-award-undo'>['ended']): Promise<boolean> =>
    reportCommand(
      { kind: 'xp-award-undo', eventId, ...(ended && { ended }) },
      { guard: assertDmTurn, text: 'That award was taken back.', fallback: 'That award could not be taken back.' },
    ),

  /** Adds a character to the campaign, blank or with a finished sheet, and gives its purse's id; a refusal throws. */
  createCharacter: (sheet?: CharacterSheet, earlier?: EarlierCharacter): Promise<string> =>
    runEdit(({ addCampaignCharacter }) => addCampaignCharacter(sheet, earlier)),

  /** Takes over what was read from a sheet's file, and tells what the file left blank; a refusal throws. */
  importSheet: async (purseId: string, { uncounted: _, ...reading }: SheetReading): Promise<void> => {
    assertOwnPurse(purseId)
    const sheet = { ...reading, purseId, importedAt: Date.now() }
    const blank = await runOwnEdit(async ({ importSheet, loadItemValuer }) => {
      // Without prices, the goods come as the file has them.
      const valuer = await loadItemValuer().catch(() => undefined)
      return importSheet(sheet, valuer && ((lines) => valuer(lines, sheet.edition).equipment))
    })
    toast.success(blank.length > 0 ? `Imported. Still blank: ${blank.join(', ')}.` : 'Character sheet imported.')
  },

  /** Changes a sheet that came as a file; `before` is what the form began with. */
  updateSheet: (sheet: ImportedSheet, before: ImportedSheet): Promise<boolean> =>
    reportCommand({ kind: 'sheet', sheet, before }, { guard: () => assertOwnPurse(sheet.purseId) }),
}
