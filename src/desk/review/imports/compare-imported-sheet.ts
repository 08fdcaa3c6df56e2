/*
 * Lists what a submitted sheet would change, grouped by topic. Each field is either skipped,
 * compared as a portrait or given to `sheetChanges`, and its changes are gathered under the name
 * that `groupOf` finds.
 */
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import { type SheetChange, sheetChanges } from '#model/rules/characters/sheet-changes.ts'

interface SheetChangeGroup {
  name: string
  changes: SheetChange[]
}

type Field = keyof CharacterSheet

/** Money and goods stay the campaign's. */
const left = new Set<Field>(['version', 'coins', 'equipment'])

const importFieldGroups: readonly (readonly [string, readonly Field[]])[] = [
  ['Identity', ['name', 'species', 'classes', 'background', 'level', 'edition', 'portrait', 'description']],
  ['Abilities and training', ['scores', 'proficiency', 'saves', 'skills']],
  [
    'Combat',
    [
      'hp',
      'maxHp',
      'tempHp',
      'ac',
      'speed',
      'initiative',
      'inspiration',
      'deathSuccesses',
      'deathFailures',
      'conditions',
      'hitDice',
      'attacks',
    ],
  ],
  ['Spells', ['spellAbility', 'spellAttackExtra', 'spellDcExtra', 'spells', 'slots']],
  ['Resources', ['resources']],
]

/**
 * The first group that lists the field wins. A field that none of them lists, such as `notes`,
 * comes under "Details", so a new field still shows up without an entry above.
 */
function groupOf(field: Field): string {
  return importFieldGroups.find(([, fields]) => fields.includes(field))?.[0] ?? 'Details'
}

/** What a submitted sheet would change, by topic. */
export function compareImportedSheet(current: CharacterSheet, submitted: CharacterSheet): SheetChangeGroup[] {
  const groups = new Map<string, SheetChange[]>()
  for (const field of Object.keys(submitted) as Field[]) {
    if (left.has(field)) continue
    const changes = field === 'portrait' ? portraitChanges(current, submitted) : sheetChanges(field, current, submitted)
    if (changes.length === 0) continue
    const name = groupOf(field)
    // A map keeps the order of first insertion: groups follow the submitted sheet's fields, not
    // the table above. Topics without changes never get in.
    groups.set(name, [...(groups.get(name) ?? []), ...changes])
  }
  return [...groups].map(([name, changes]) => ({ name, changes }))
}

/**
 * Words take the place of the picture's address, which would tell a reader little in a table. From
 * "/art/elf.webp" to none reads "Current portrait" and "No portrait".
 */
function portraitChanges({ portrait: before }: CharacterSheet, { portrait: after }: CharacterSheet): SheetChange[] {
  if (before === after) return []
  const none = 'No portrait'
  return [{ label: 'Portrait', before: before ? 'Current portrait' : none, after: after ? 'Submitted portrait' : none }]
}
