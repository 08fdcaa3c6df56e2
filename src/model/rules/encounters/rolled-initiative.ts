import { findById } from '../../base/index-of-id.ts'
import type { CharacterRoll } from '../../records/characters/character-roll.ts'
import type { Encounter } from '../../records/encounters/encounter.ts'

/** What was rolled earlier belongs to the last fight. */
const callTime = 5 * 60_000
/** A total that a player typed may be any number. */
const most = 1000

export interface Rolled {
  readonly id: string
  readonly total: number
}

/** What those who have no initiative yet have just rolled for it on their sheets; of several rolls, the latest. */
export function rolledInitiative(
  { combatants }: Encounter,
  rolls: readonly Pick<CharacterRoll, 'characterId' | 'label' | 'typed' | 'total' | 'at'>[],
  now: number,
): readonly Rolled[] {
  const called = rolls.filter(
    ({ label, typed, at, total }) => label === 'Initiative' && !typed && at > now - callTime && Math.abs(total) <= most,
  )
  return combatants.flatMap(({ id, initiative }) => {
    const roll = initiative === null && called.find(({ characterId }) => characterId === id)
    return roll ? [{ id, total: roll.total }] : []
  })
}

/** Whoever got one in the meantime keeps it. */
export function withInitiative(encounter: Encounter, rolled: readonly Rolled[]): Encounter {
  const combatants = encounter.combatants.map((one) => ({
    ...one,
    initiative: one.initiative ?? findById(rolled, one.id)?.total ?? null,
  }))
  return { ...encounter, combatants }
}
