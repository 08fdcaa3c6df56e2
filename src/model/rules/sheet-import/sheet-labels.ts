/*
 * Tells whether a line is a sheet's own printing rather than something a player wrote, by looking
 * it up in one set built when the module loads. The set joins the ability and skill names with the
 * fixed list, all in lower case, because isSheetLabel lowers its text before the lookup.
 */
import { sheetAbilities, sheetSkills } from './sheet-fields.ts'

/** What is printed on an empty sheet. Next to a label that nobody filled in, the next label isn't its value. */
const printed =
  'character name|name|class & level|class and level|class level|class|race|species|background|player name|experience points|experience|xp|alignment|faith|gender|size|weight|age|height|skin|eyes|hair|character appearance|character backstory|allies & organizations|treasure|personality traits|traits|ideals|bonds|flaws|features and traits|features & traits|features|proficiencies|other proficiencies & languages|languages|attacks and spellcasting|attacks & spellcasting|attacks|actions|equipment|spells|spellcasting|spellcasting class|spellcasting ability|spell save dc|spell attack bonus|spell name|spell level|cantrips|armor class|initiative|speed|inspiration|proficiency bonus|saving throws|skills|hit point maximum|current hit points|temporary hit points|hit dice|death saves|successes|failures|total|cp|sp|ep|gp|pp'

const sheetLabels: ReadonlySet<string> = new Set([
  ...[...Object.values(sheetAbilities), ...sheetSkills.keys()].map((label) => label.toLowerCase()),
  ...printed.split('|'),
])

export function isSheetLabel(text: string): boolean {
  const label = text.trim().toLowerCase()
  return sheetLabels.has(label.replace(/:.*$/s, '').trim()) || /©|copyright|all rights reserved/.test(label)
}
