import { type AbilityKey, abilityModifier } from '../../records/characters/abilities.ts'
import type { CharacterSheet, TrainingEntry } from '../../records/characters/character-sheet.ts'

/** What a character adds to the roll of a save or skill. */
export function trainedBonus(
  { scores, proficiency }: Pick<CharacterSheet, 'scores' | 'proficiency'>,
  { rank, extra }: TrainingEntry,
  ability: AbilityKey,
): number {
  return abilityModifier(scores[ability]) + rank * proficiency + extra
}

/** What a character adds to the roll for initiative. */
export function initiativeBonus({ scores, initiative }: Pick<CharacterSheet, 'scores' | 'initiative'>): number {
  return abilityModifier(scores.dex) + initiative
}

/** An entry that gives a whole bonus: the rank stays, and what it doesn't explain becomes the extra. */
export function entryWithBonus(
  sheet: Pick<CharacterSheet, 'scores' | 'proficiency'>,
  { rank }: Pick<TrainingEntry, 'rank'>,
  ability: AbilityKey,
  bonus: number,
): TrainingEntry {
  return { rank, extra: bonus - trainedBonus(sheet, { rank, extra: 0 }, ability) }
}
