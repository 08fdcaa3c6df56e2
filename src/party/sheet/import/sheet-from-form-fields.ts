import type { SheetReading } from '#model/records/characters/imported-sheet.ts'
import { sheetFromForm } from '#model/rules/sheet-import/sheet-fields.ts'

/** Reads the fields of a form that somebody filled in, such as a PDF's. */
export function sheetFromFormFields(fields: Readonly<Record<string, unknown>>): SheetReading | undefined {
  return sheetFromForm(Object.entries(fields))
}
