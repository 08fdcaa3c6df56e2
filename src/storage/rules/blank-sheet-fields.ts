import { abilityKeys } from '#model/records/characters/abilities.ts'
import type { SheetReading, SheetTextField } from '#model/records/characters/imported-sheet.ts'
import { sheetAbilities } from '#model/rules/sheet-import/sheet-fields.ts'

const texts: readonly (readonly [field: SheetTextField, label: string])[] = [
  ['name', 'Name'],
  ['classLevel', 'Class'],
  ['race', 'Race'],
  ['armorClass', 'Armor class'],
  ['hitPoints', 'Hit points'],
]

/** What a player still has to fill in after a sheet was read from a file. */
export function blankSheetFields(sheet: SheetReading): string[] {
  return [
    ...texts.filter(([field]) => !sheet[field].trim()).map(([, label]) => label),
    ...abilityKeys
      .filter((ability) => !sheet.abilities[ability].score.trim())
      .map((ability) => sheetAbilities[ability]),
  ]
}
