import type { NpcBarterAttempt } from '#model/records/npcs/npc-barter-attempt.ts'
import type { RollEvent } from '#platform/roll-bus.ts'

/** The throws that the DM asked for: they show even where the queue has only just opened. */
const forced = new Set<string>()

export function forceThrow(attemptId: string): void {
  forced.add(attemptId)
}

export function dropForcedThrow(attemptId: string): void {
  forced.delete(attemptId)
}

/**
 * The attempts whose dice are still to be shown. `known` holds those that were seen; it begins empty, and takes up all
 * that lie there on the first look.
 */
export function newRollsToThrow(
  attempts: readonly NpcBarterAttempt[],
  known: Set<string> | undefined,
): { known: Set<string>; rolled: readonly NpcBarterAttempt[] } {
  const withRoll = attempts.filter(({ roll }) => roll)
  const rolled = withRoll.filter(({ id }) => forced.has(id) || (known && !known.has(id)))
  for (const { id } of rolled) forced.delete(id)
  return { known: new Set(withRoll.map(({ id }) => id)), rolled }
}

export function barterRollEvent({ id, quote, roll }: NpcBarterAttempt, character: string): RollEvent | undefined {
  if (!roll) return undefined
  const { bonus, advantage, dc } = quote
  const modifier = bonus > 0 ? `+${bonus}` : bonus < 0 ? String(bonus) : ''
  return {
    id: `npc-barter-${id}`,
    formula: `1d20${modifier}`,
    dice: roll.dice,
    mode: roll.dice.length === 2 ? advantage : 'normal',
    modifier: bonus,
    total: roll.total,
    source: roll.source,
    character,
    label: `Persuasion vs DC ${dc}`,
  }
}
