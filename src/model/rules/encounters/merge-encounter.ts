import { clamp } from '../../base/clamp.ts'
import { findById, indexOfId } from '../../base/index-of-id.ts'
import { type Decide, mergeChanges } from '../../base/merge-changes.ts'
import { refuse } from '../../base/refusal.ts'
import { sameParts } from '../../base/same-parts.ts'
import type { Combatant } from '../../records/encounters/combatant.ts'
import type { Encounter } from '../../records/encounters/encounter.ts'
import { withoutCombatants } from './turns.ts'

export const encounterChangedElsewhere = 'Encounter changed in another tab. Export your draft and reload.'
const refuseClash: Decide = () => refuse(encounterChangedElsewhere)

/**
 * What the DM changed since `before`, on top of what the encounter became meanwhile: the turn may have passed on a map
 * while damage was typed. Hits and healing add up, and where both passed turns, the fight is as far as whoever got further.
 * Only where both changed the same of anything else it is refused.
 */
export function mergeEncounter(before: Encounter, mine: Encounter, theirs: Encounter, decide = refuseClash): Encounter {
  // Each kind of coin is a field of its own.
  const { coins, activeId, round } = before
  const compared = (encounter: Encounter, other: Encounter) => {
    const combatants = encounter.combatants.map((one) => {
      const [was, there] = [before, other].map((each) => findById(each.combatants, one.id))
      if (!was) return one
      if (there) return { ...one, ...(encounter === mine ? afterBoth(was, one, there) : afterBoth(was, there, one)) }
      // Who was taken out meanwhile takes the hits along.
      return sameParts({ ...one, hp: was.hp, taken: was.taken }, was) ? was : one
    })
    return { ...encounter, coins, activeId, round, combatants }
  }
  const merged = mergeChanges(before, compared(mine, theirs), compared(theirs, mine), decide)
  const place = (one: Encounter) => indexOfId(merged.combatants, one.activeId)
  const [turn = before] = [mine, theirs]
    .filter((one) => one.activeId !== activeId || one.round !== round)
    .toSorted((a, b) => b.round - a.round || place(b) - place(a))
  return {
    ...merged,
    coins: mergeChanges(coins, mine.coins, theirs.coins, decide),
    round: turn.round,
    activeId: turnAfterAll({ ...merged, activeId: turn.activeId }, [theirs, mine, before]),
  }
}

/**
 * Hits and healing come on top of what the hit points are said to be: where both typed that, or a character's sheet told
 * each another number, `mine` counts.
 */
function afterBoth(was: Combatant, mine: Combatant, theirs: Combatant) {
  const told = [mine, theirs, was].map(({ hp, taken = 0 }) => hp + taken)
  const whole = told.find((hp) => hp !== told[2]) ?? was.hp + (was.taken ?? 0)
  const taken = (mine.taken ?? 0) + (theirs.taken ?? 0) - (was.taken ?? 0)
  const { maxHp } = [mine, theirs].find((one) => one.maxHp !== was.maxHp) ?? was
  const hp = clamp(whole - taken, 0, maxHp)
  return { hp, taken: whole - hp || undefined }
}

const has = ({ combatants }: Encounter, id: string) => indexOfId(combatants, id) >= 0

/** Who has the turn, or the next one where they left: those who were beside them are found in an earlier order. */
function turnAfterAll(merged: Encounter, orders: readonly Encounter[]): string {
  const { activeId } = merged
  const order = orders.find((each) => has(each, activeId))
  if (!order) return ''
  const gone = order.combatants.flatMap(({ id }) => (has(merged, id) ? [] : id))
  return withoutCombatants({ ...order, activeId }, new Set(gone)).activeId
}
