import { current } from '../base/draft.ts'
import type { Purse } from '../records/characters/purse.ts'
import type { EditReport } from '../records/journal/edit-report.ts'
import { characterSheetView, importedSheetOf } from '../rules/characters/character-sheet-view.ts'
import type { CommandContext } from './command-context.ts'

/** Ends a player's editing of a sheet; the report tells how it was before and how it is now. */
export function endEditing({ before, now }: CommandContext, purse: Purse, reportId: string): EditReport {
  const { id, name, editBaseline } = purse
  const after = characterSheetView(current(purse), before.holdings, importedSheetOf(before, id))
  purse.editingAllowed = false
  delete purse.editBaseline
  return { id: reportId, purseId: id, name, at: now, before: editBaseline ? current(editBaseline) : after, after }
}
