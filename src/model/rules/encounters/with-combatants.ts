import { must } from '../../base/refusal.ts'
import { freeName } from '../../base/tell-apart.ts'
import type { Combatant } from '../../records/encounters/combatant.ts'
import { type Encounter, mostCombatants } from '../../records/encounters/encounter.ts'

/** All of them join, or none. Enemies of one name are counted. */
export function withCombatants(encounter: Encounter, added: readonly Combatant[]): Encounter {
  const combatants = [...encounter.combatants]
  for (const combatant of added)
    combatants.push(
      combatant.side === 'enemy' ? { ...combatant, name: freeName(combatant.name, combatants) } : combatant,
    )
  must(combatants.length <= mostCombatants, `An encounter can contain up to ${mostCombatants} combatants.`)
  return { ...encounter, combatants }
}
