import { must } from '../../base/refusal.ts'
import { freeName } from '../../base/tell-apart.ts'
import type { Combatant } from '../../records/encounters/combatant.ts'
import { type Encounter, mostCombatants } from '../../records/encounters/encounter.ts'

/** All of them join at that place of the roster, or none. Enemies of one name are counted. */
export function withCombatants(
  encounter: Encounter,
  added: readonly Combatant[],
  place = encounter.combatants.length,
): Encounter {
  const combatants = [...encounter.combatants]
  for (const [at, combatant] of added.entries()) {
    const name = combatant.side === 'enemy' ? freeName(combatant.name, combatants) : combatant.name
    combatants.splice(place + at, 0, { ...combatant, name })
  }
  must(combatants.length <= mostCombatants, `An encounter can contain up to ${mostCombatants} combatants.`)
  return { ...encounter, combatants }
}
