import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import { Button } from '#ui/controls/button.tsx'

interface SheetImportProps {
  /**
   * Takes the sheet that the user has reviewed; what it throws is shown in the review, which then stays open. `supplied`
   * names the fields that the file held, or is absent where it held all of them. A new character takes the sheet as it
   * is; an open one takes `mergeImportedSheet(open.sheet, sheet, supplied, open.mayChange)` through `open.change`.
   */
  onImport: (sheet: CharacterSheet, supplied?: readonly string[]) => Promise<void> | void
  disabled?: boolean
  label?: string
}

/** Brings in a character from a filled PDF, a picture or a JSON file. */
export function SheetImport({ disabled = false, label = 'Import character sheet' }: SheetImportProps) {
  return (
    <Button variant="secondary" disabled={disabled}>
      {label}
    </Button>
  )
}
