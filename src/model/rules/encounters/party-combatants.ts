import { clamp } from '../../base/clamp.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { type Combatant, newCustomEnemy } from '../../records/encounters/combatant.ts'
import { characterSheetView, importedSheetOf } from '../characters/character-sheet-view.ts'
import { isInParty } from '../party/character-placement.ts'

/** A character in a fight, as the sheet tells. Tokens on maps find them by their purse's id, too. */
export function characterCombatant(table: CampaignTable, purse: Purse): Combatant {
  const { hp, maxHp, ac, initiative } = characterSheetView(purse, [], importedSheetOf(table, purse.id))
  const blank = newCustomEnemy(purse.id)
  return {
    ...blank,
    name: purse.name.slice(0, 120).trim(),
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
