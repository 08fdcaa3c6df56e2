import { must, parseOrRefuse } from '#model/base/refusal.ts'
import { type CharacterSheet, characterSheetSchema } from '#model/records/characters/character-sheet.ts'
import { legacySheetFields } from '#model/rules/sheet-import/legacy-sheet-fields.ts'
import { sheetFromLegacy } from '#model/rules/sheet-import/sheet-from-legacy.ts'
import { readJsonFile } from '#platform/read-json-file.ts'
import { readCharacterSheetFile } from './read-character-sheet-file.ts'

const largestFile = 20 * 1024 * 1024

const credit =
  'Imported character sheet. Review extracted values against the original; unspecified fields retain editor defaults. Original text is preserved in notes.'

/** What came out of a file, before anything is done with it. */
export interface ReviewedSheet {
  sheet: CharacterSheet
  /** The fields that the file held; absent where it held all of them. */
  supplied?: string[]
  warnings: string[]
}

export async function reviewSheetFile(file: File): Promise<ReviewedSheet> {
  must(file.size <= largestFile, 'Choose a file smaller than 20 MB.')
  if (/\.json$/i.test(file.name)) {
    const content = await readJsonFile(file, 'That JSON could not be read.')
    // The application's own export is a whole sheet already.
    if (content instanceof Object && 'version' in content && content.version === 1)
      return { sheet: parseOrRefuse(characterSheetSchema, content), warnings: [] }
  }
  const { reading, warnings } = await readCharacterSheetFile(file)
  const name = reading.name || file.name.replace(/\.\w+$/, '')
  const sheet = { ...sheetFromLegacy(reading, name), coins: reading.coins, source: credit }
  return { sheet: parseOrRefuse(characterSheetSchema, sheet), supplied: legacySheetFields(reading), warnings }
}
