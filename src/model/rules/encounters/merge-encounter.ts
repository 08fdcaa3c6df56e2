import { clamp } from '../../base/clamp.ts'
import { findById, indexOfId } from '../../base/index-of-id.ts'
import { type Decide, mergeChanges } from '../../base/merge-changes.ts'
import { refuse } from '../../base/refusal.ts'
import { sameParts } from '../../base/same-parts.ts'
import type { Combatant } from '../../records/encounters/combatant.ts'
import type { Encounter } from '../../records/encounters/encounter.ts'
import { withoutCombatants } from './turns.ts'

export const encounterChangedElsewhere = 'Encounter changed in another tab. Export your draft and reload.'

/**
 * What the DM changed since `before`, on top of what the encounter became meanwhile: the turn may have passed on a map
 * while damage was typed. Hits and healing add up. Only where both changed the same of anything else it is refused, unless
 * `decide` knows better.
 */
export function mergeEncounter(
  before: Encounter,
  mine: Encounter,
  theirs: Encounter,
  decide: Decide = () => refuse(encounterChangedElsewhere),
): Encounter {
  // Each kind of coin is a field of its own. A turn that passed only because somebody left gives way to any other.
  const { coins, activeId } = before
  const compared = (encounter: Encounter, other: Encounter) => {
    const givesWay = activeId !== '' && other.activeId !== activeId && !has(encounter, activeId)
    const combatants = encounter.combatants.map((one) => {
      const [was, there] = [before, other].map((each) => findById(each.combatants, one.id))
      if (!was) return one
      if (there) return { ...one, hp: hitPointsAfterBoth(was, one, there) }
      // Who was taken out meanwhile takes the hits along.
      return sameParts({ ...one, hp: was.hp }, was) ? was : one
    })
    return { ...encounter, coins, combatants, ...(givesWay && { activeId }) }
  }
  const merged = mergeChanges(before, compared(mine, theirs), compared(theirs, mine), decide)
  return {
    ...merged,
    coins: mergeChanges(coins, mine.coins, theirs.coins, decide),
    activeId: turnAfterAll(merged, [theirs, mine, before]),
  }
}

/** A character who was still following the sheet was hit from what it said at that moment. */
function hitPointsAfterBoth(was: Combatant, ...both: readonly [Combatant, Combatant]): number {
  const told = both.map(({ sheetHp }) => (sheetHp === was.sheetHp ? undefined : sheetHp))
  const lost = both.reduce((sum, { hp }, index) => sum + (told[index] ?? was.hp) - hp, 0)
  const { maxHp } = both.find((one) => one.maxHp !== was.maxHp) ?? was
  return clamp((told[0] ?? told[1] ?? was.hp) - lost, 0, maxHp)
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
