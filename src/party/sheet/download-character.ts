import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import { fileNameText } from '#platform/file-names.ts'
import { downloadJson } from '#platform/save-file.ts'

/** Hands a character out as a file, from which any campaign can make it anew. */
export function downloadCharacter(sheet: CharacterSheet): Promise<boolean> {
  return downloadJson(`${fileNameText(sheet.name, '_')}-character.json`, sheet)
}
