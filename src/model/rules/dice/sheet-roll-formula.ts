/*
 * Turns a press on a character's sheet into a label and a dice formula; nothing is rolled here.
 * The kind picks the branch, and the key names an ability or a skill or gives a position in the
 * attack or spell list. Whatever fits no branch ends in the refusal at the bottom.
 */
import { refuse } from '../../base/refusal.ts'
import {
  abilityKeys,
  type AbilityKey,
  abilityModifier,
  isSkillName,
  signedNumber,
  skillAbilities,
} from '../../records/characters/abilities.ts'
import type { CharacterSheet } from '../../records/characters/character-sheet.ts'
import { initiativeBonus, spellNumbers, trainedBonus } from '../characters/trained-bonus.ts'
import { diceAtFront } from './roll-formula.ts'

interface SheetRoll {
  label: string
  formula: string
}

const isAbility = (key: string): key is AbilityKey => (abilityKeys as readonly string[]).includes(key)

/** Players write down what kind of damage it is, too. */
function diceIn(text: string): string {
  const found = diceAtFront(text)
  // Without a result that covers everything, the text goes on as it was written.
  return found?.isAll ? found.dice : text
}

/** What is rolled when the user presses something on a character's sheet, and what it is called. */
export function sheetRollFormula(sheet: CharacterSheet, kind: string, key: string): SheetRoll {
  const modifier = (ability: AbilityKey) => abilityModifier(sheet.scores[ability])
  const d20 = (label: string, bonus: number): SheetRoll => ({ label, formula: `1d20${signedNumber(bonus)}` })

  if (kind === 'ability' && isAbility(key)) return d20(`${key.toUpperCase()} check`, modifier(key))
  if (kind === 'save' && isAbility(key))
    return d20(`${key.toUpperCase()} save`, trainedBonus(sheet, sheet.saves[key], key))
  // A skill that the sheet doesn't list counts as rank 0 with no extra.
  if (kind === 'skill' && isSkillName(key))
    return d20(key, trainedBonus(sheet, sheet.skills[key] ?? { rank: 0, extra: 0 }, skillAbilities[key]))
  if (kind === 'initiative') return d20('Initiative', initiativeBonus(sheet))
  if (kind === 'death') return { label: 'Death saving throw', formula: '1d20' }
  if (kind === 'spellAttack') return d20('Spell attack', spellNumbers(sheet).attack)

  // Attacks and spells are found by position, counted from 0. A key that is no number gives NaN,
  // which finds no entry, so the request falls through to the refusal.
  const attack = sheet.attacks[Number(key)]
  if (kind === 'attack' && attack) return d20(`${attack.name} attack`, attack.bonus)
  if (kind === 'damage' && attack) return { label: `${attack.name} damage`, formula: diceIn(attack.damage) }
  const spell = sheet.spells[Number(key)]
  if (kind === 'spell' && spell) return { label: spell.name, formula: diceIn(spell.formula) }
  return refuse('Choose a valid roll.')
}
