import type { SheetReading } from '#model/records/characters/imported-sheet.ts'
import { collectFields, sheetFromFields } from '#model/rules/sheet-import/sheet-fields.ts'

/** Reads the fields of a form that somebody filled in, such as a PDF's. */
export function sheetFromFormFields(fields: Readonly<Record<string, unknown>>): SheetReading | undefined {
  return sheetFromFields(collectFields(Object.entries(fields)))
}
