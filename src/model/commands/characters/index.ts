import { character, importedSheet } from './character.ts'
import { characterDowntimeCancel, characterDowntimeStart, characterPosition } from './placement.ts'
import { characterEditing, characterPermission, portrait } from './sheet-access.ts'
import { xpAward, xpAwardUndo } from './xp-award.ts'

/** Everything that changes characters and their sheets. */
export const characterCommands = [
  character,
  importedSheet,
  portrait,
  characterPermission,
  characterEditing,
  xpAward,
  xpAwardUndo,
  characterPosition,
  characterDowntimeStart,
  characterDowntimeCancel,
] as const
