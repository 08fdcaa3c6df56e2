import { indexOfId } from '../../base/index-of-id.ts'
import { type Decide, mergeChanges } from '../../base/merge-changes.ts'
import { refuse } from '../../base/refusal.ts'
import type { Encounter } from '../../records/encounters/encounter.ts'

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
  // Each kind of coin is a field of its own. Nobody's turn is what a removal leaves: no turn that passed clashes with it.
  const { coins, activeId } = before
  const compared = (encounter: Encounter) => ({ ...encounter, coins, activeId: encounter.activeId || activeId })
  const merged = mergeChanges(before, compared(mine), compared(theirs), decide, ['hp'])
  const isThere = indexOfId(merged.combatants, merged.activeId) >= 0
  return {
    ...merged,
    coins: mergeChanges(coins, mine.coins, theirs.coins, decide),
    activeId: isThere ? merged.activeId : '',
  }
}
