import { indexOfId } from '../../base/index-of-id.ts'
import { type Decide, mergeChanges } from '../../base/merge-changes.ts'
import { refuse } from '../../base/refusal.ts'
import type { Encounter } from '../../records/encounters/encounter.ts'
import { withoutCombatants } from './turns.ts'

export const encounterChangedElsewhere = 'Encounter changed in another tab. Export your draft and reload.'

/**
 * What the DM changed since `before`, on top of what the encounter became meanwhile: the turn may have passed on a map
 * while damage was typed. Only where both changed the same field it is refused, unless `decide` knows better.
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
    const givesWay = other.activeId !== activeId && !has(encounter, activeId)
    return { ...encounter, coins, ...(givesWay && { activeId }) }
  }
  const merged = mergeChanges(before, compared(mine, theirs), compared(theirs, mine), decide, ['hp'])
  return {
    ...merged,
    coins: mergeChanges(coins, mine.coins, theirs.coins, decide),
    activeId: turnAfterAll(merged, [theirs, mine, before]),
  }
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
