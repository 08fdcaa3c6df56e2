import { clamp } from '../../base/clamp.ts'
import { findById, indexOfId } from '../../base/index-of-id.ts'
import { type Decide, mergeChanges } from '../../base/merge-changes.ts'
import { mergeTexts } from '../../base/merge-texts.ts'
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
  const compared = (encounter: Encounter) => {
    const combatants = encounter.combatants.map((one) => {
      const [was, here, there] = [before, mine, theirs].map((each) => findById(each.combatants, one.id))
      if (here && there) return ofBoth(was ?? asJoined(there), here, there)
      // Who was taken out meanwhile takes the hits along.
      return was && sameParts({ ...one, hp: was.hp, taken: was.taken }, was) ? was : one
    })
    return { ...encounter, coins, activeId, round, combatants }
  }
  const merged = mergeChanges(before, compared(mine), compared(theirs), decide)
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
 * A combatant as both left them. A refusal would hold up all that is played: what both wrote stands there together, and of
 * all else, such as a character's sheet that told each another number, `mine` counts. Hits and healing come on top of what
 * the hit points are said to be.
 */
function ofBoth(was: Combatant, mine: Combatant, theirs: Combatant): Combatant {
  const merged = mergeChanges(was, mine, theirs, (own, other, field) => {
    if (field !== 'conditions' && field !== 'notes') return own
    const form = field === 'notes' ? 'lines' : 'items'
    return mergeTexts(was[field], String(own), String(other), form) as typeof own
  })
  const told = [mine, theirs, was].map(({ hp, taken = 0 }) => hp + taken)
  const whole = told.find((hp) => hp !== told[2]) ?? was.hp + (was.taken ?? 0)
  const taken = (mine.taken ?? 0) + (theirs.taken ?? 0) - (was.taken ?? 0)
  const hp = clamp(whole - taken, 0, merged.maxHp)
  return { ...merged, hp, taken: whole - hp || undefined }
}

/** Whom both added, as they came. */
const asJoined = (one: Combatant): Combatant => ({
  ...one,
  hp: one.hp + (one.taken ?? 0),
  taken: undefined,
  initiative: null,
  conditions: '',
})

const has = ({ combatants }: Encounter, id: string) => indexOfId(combatants, id) >= 0

/** Who has the turn, or the next one where they left: those who were beside them are found in an earlier order. */
function turnAfterAll(merged: Encounter, orders: readonly Encounter[]): string {
  const { activeId } = merged
  const order = orders.find((each) => has(each, activeId))
  if (!order) return ''
  const gone = order.combatants.flatMap(({ id }) => (has(merged, id) ? [] : id))
  return withoutCombatants({ ...order, activeId }, new Set(gone)).activeId
}
