import { clamp } from '../../base/clamp.ts'
import { findById } from '../../base/index-of-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { type Combatant, newCustomEnemy } from '../../records/encounters/combatant.ts'
import { characterSheetView, importedSheetOf } from '../characters/character-sheet-view.ts'
import { isInParty } from '../party/character-placement.ts'

const calledInFights = ({ name }: Purse) => name.slice(0, 120).trim()

/** The combatants by their characters' names of today, but for those whom the DM gave another one. */
export function withNamesOfToday(combatants: readonly Combatant[], purses: readonly Purse[]): readonly Combatant[] {
  const nameOf = ({ id, name, joinedAs }: Combatant) => {
    const purse = joinedAs === name ? findById(purses, id) : undefined
    return (purse && calledInFights(purse)) || name
  }
  if (combatants.every((combatant) => nameOf(combatant) === combatant.name)) return combatants
  return combatants.map((combatant) => ({ ...combatant, name: nameOf(combatant) }))
}

/** A character in a fight, as the sheet tells. Tokens on maps find them by their purse's id, too. */
export function characterCombatant(table: CampaignTable, purse: Purse): Combatant {
  const { hp, maxHp, ac, initiative } = characterSheetView(purse, [], importedSheetOf(table, purse.id))
  const blank = newCustomEnemy(purse.id)
  const name = calledInFights(purse)
  return {
    ...blank,
    name,
    joinedAs: name,
    side: 'ally',
    // A sheet that nobody filled in has none.
    ...(maxHp > 0 && { hp, maxHp }),
    ac,
    initiativeBonus: clamp(initiative, -100, 100),
    source: 'Character sheet',
  }
}

/** Those who travel with the party and don't fight yet. */
export function partyCombatants(table: CampaignTable, fighting: readonly Pick<Combatant, 'id'>[]): Combatant[] {
  const ids = new Set(fighting.map(({ id }) => id))
  return table.purses
    .filter((purse) => purse.kind === 'character' && !ids.has(purse.id) && isInParty(table, purse))
    .map((purse) => characterCombatant(table, purse))
}
