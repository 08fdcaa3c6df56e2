import { must } from '../../base/refusal.ts'
import { cutText } from '../../base/text.ts'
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

/** Two of one name couldn't be told apart in the order, nor on the map: after "Wolf" comes "Wolf 2". */
export function freeName(name: string, others: readonly Pick<Combatant, 'name'>[]): string {
  const taken = new Set(others.map((other) => other.name))
  const [, kind = name, number = '1'] = /^(.+) (\d{1,3})$/.exec(name) ?? []
  let free = name
  for (let count = Number(number) + 1; taken.has(free); count += 1) free = `${cutText(kind, 115)} ${count}`
  return free
}
