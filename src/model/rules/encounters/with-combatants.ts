import { must } from '../../base/refusal.ts'
import type { Combatant } from '../../records/encounters/combatant.ts'
import { type Encounter, mostCombatants } from '../../records/encounters/encounter.ts'

/** All of them join, or none. */
export function withCombatants(encounter: Encounter, added: readonly Combatant[]): Encounter {
  const combatants = [...encounter.combatants, ...added]
  must(combatants.length <= mostCombatants, `An encounter can contain up to ${mostCombatants} combatants.`)
  return { ...encounter, combatants }
}
