import { sameCanonical } from '../../base/canonical-json.ts'
import { clamp } from '../../base/clamp.ts'
import { type AbilityKey, abilityKeys, skillAbilities, skillNames } from '../../records/characters/abilities.ts'
import type { CharacterSheet, TrainingEntry } from '../../records/characters/character-sheet.ts'
import { trainedBonus } from '../characters/trained-bonus.ts'

/**
 * What an open sheet takes over from an imported one, as far as its user may change it. `supplied` names the fields, and
 * parts such as `scores.str`, that the file held; without it, the file held all of them.
 */
export function mergeImportedSheet(
  sheet: CharacterSheet,
  imported: CharacterSheet,
  supplied: readonly string[] | undefined,
  mayChange: (field: keyof CharacterSheet) => boolean,
): Partial<CharacterSheet> {
  return {}
}
