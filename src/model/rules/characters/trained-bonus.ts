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

type Casting = Pick<CharacterSheet, 'scores' | 'proficiency' | 'spellAbility' | 'spellAttackExtra' | 'spellDcExtra'>

/** What a caster rolls with, and what others roll against. */
export function spellNumbers(sheet: Casting): { attack: number; saveDc: number } {
  const bonus = trainedBonus(sheet, { rank: 1, extra: 0 }, sheet.spellAbility)
  return { attack: bonus + sheet.spellAttackExtra, saveDc: 8 + bonus + sheet.spellDcExtra }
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
