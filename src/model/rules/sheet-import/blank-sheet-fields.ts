import { sameCanonical } from '../../base/canonical-json.ts'
import { abilityKeys } from '../../records/characters/abilities.ts'
import { blankCharacterSheet } from '../../records/characters/blank-sheet.ts'
import type { CharacterSheet } from '../../records/characters/character-sheet.ts'
import type { SheetReading, SheetTextField } from '../../records/characters/imported-sheet.ts'
import { fieldsInReading } from './fields-in-reading.ts'
import { sheetAbilities } from './sheet-fields.ts'
import { sheetFromReading } from './sheet-from-reading.ts'

/** A field that an imported sheet left blank or unclear, and that nobody has filled in since. */
export interface BlankSheetField {
  label: string
  /** The imported sheet with this one field filled in. */
  fill: <Reading extends SheetReading>(reading: Reading, text: string) => Reading
  /** What the sheet has there now, in the imported sheet's words. */
  now: string
  /** Whether something can be made of the text: an armour class of "18 (shield)" would leave the field blank. */
  takes: (text: string) => boolean
}

interface TextField {
  label: string
  source: SheetTextField
  /** What is made of the text. */
  fields: readonly (keyof CharacterSheet)[]
  now: (sheet: CharacterSheet) => string
}

const textFields: readonly TextField[] = [
  { label: 'Name', source: 'name', fields: ['name'], now: ({ name }) => name },
  { label: 'Class', source: 'classLevel', fields: ['classes', 'level'], now: ({ classes }) => classes },
  { label: 'Race', source: 'race', fields: ['species'], now: ({ species }) => species },
  { label: 'Armor class', source: 'armorClass', fields: ['ac'], now: ({ ac }) => String(ac) },
  { label: 'Hit points', source: 'hitPoints', fields: ['hp', 'maxHp'], now: ({ hp, maxHp }) => `${hp} / ${maxHp}` },
]

/** What somebody still has to fill in after a character came from a file. */
export function blankSheetFields(reading: SheetReading, sheet: CharacterSheet): BlankSheetField[] {
  const untouched = [blankCharacterSheet(), sheetFromReading(undefined)]
  const found = new Set(fieldsInReading(reading))
  const isDefault = (field: keyof CharacterSheet) =>
    untouched.some((blank) => sameCanonical(blank[field], sheet[field]))
  const fields = [
    ...textFields
      .filter(({ fields }) => fields.every((field) => !found.has(field) && isDefault(field)))
      .map(({ label, source, now }) => ({
        label,
        now: now(sheet),
        fill: <Reading extends SheetReading>(filled: Reading, text: string) => ({ ...filled, [source]: text }),
      })),
    ...abilityKeys
      .filter((key) => !found.has(`scores.${key}`) && sheet.scores[key] === untouched[0]?.scores[key])
      .map((key) => ({
        label: sheetAbilities[key],
        now: String(sheet.scores[key]),
        fill: <Reading extends SheetReading>(filled: Reading, score: string) => ({
          ...filled,
          abilities: { ...filled.abilities, [key]: { score, modifier: '' } },
        }),
      })),
  ]
  const takes = ({ fill }: (typeof fields)[number], text: string) =>
    fieldsInReading(fill(reading, text)).length > found.size
  return fields.map((field) => ({ ...field, takes: (text) => takes(field, text) }))
}
