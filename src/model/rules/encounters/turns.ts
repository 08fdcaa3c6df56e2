import { findById, indexOfId } from '../../base/index-of-id.ts'
import { type Combatant, isCharacter } from '../../records/encounters/combatant.ts'
import type { Encounter } from '../../records/encounters/encounter.ts'

/** Below every initiative that can be rolled. */
const notRolled = -1001

const scoreOf = ({ initiative }: Combatant) => initiative ?? notRolled

/**
 * Highest initiative first; equal ones keep their order, and who hasn't rolled comes last. Somebody delays who gave up their
 * initiative in their own turn.
 */
export function sortInitiative(encounter: Encounter, isDelaying = false): Encounter {
  const combatants = behindTied(encounter).combatants.toSorted((a, b) => scoreOf(b) - scoreOf(a))
  return reordered(encounter, combatants, isDelaying)
}

/** Whoever delays gives the turn to whoever would have been next: from the new place, it would pass over some, or come twice. */
function reordered(encounter: Encounter, combatants: readonly Combatant[], isDelaying: boolean): Encounter {
  const ordered = { ...encounter, combatants: combatants.map(asRolled) }
  if (!isDelaying) return ordered
  const { activeId, round } = nextTurn(encounter)
  const next = nextTurn(ordered)
  return next.activeId === activeId && next.round === round ? ordered : { ...ordered, activeId, round }
}

const breaksTie = (one: Combatant) => scoreOf(one) % 1 !== 0

/** No roll is a fraction: once 14.5 has broken a tie, it's 14. */
const asRolled = (one: Combatant) => (breaksTie(one) ? { ...one, initiative: Math.floor(scoreOf(one)) } : one)

/** Who acted before the one who breaks their tie now, in the own turn. */
export function actedBeforeTied({ combatants, activeId }: Encounter): Combatant | undefined {
  const acting = indexOfId(combatants, activeId)
  const [last, own] = [combatants[acting - 1], combatants[acting]]
  return last && own && breaksTie(own) && scoreOf(last) === Math.floor(scoreOf(own)) ? last : undefined
}

/** Whoever breaks a tie in their own turn, after the other one acted, stays behind them: this turn would be lost. */
function behindTied(encounter: Encounter): Encounter {
  if (!actedBeforeTied(encounter)) return encounter
  const { combatants, activeId } = encounter
  return { ...encounter, combatants: combatants.map((one) => (one.id === activeId ? asRolled(one) : one)) }
}

/**
 * Whoever gets 14.5 takes the place that it gives. All others stay: in a fight that is under way, those who joined it would
 * come before whose turn it is, and lose theirs.
 */
export function withoutTieBreaks(typed: Encounter): Encounter {
  const encounter = behindTied(typed)
  const breaking = encounter.combatants.filter(breaksTie)
  if (breaking.length === 0) return encounter
  const combatants = encounter.combatants.filter((one) => !breaksTie(one))
  for (const one of breaking) {
    const next = combatants.findIndex((other) => scoreOf(other) < scoreOf(one))
    combatants.splice(next < 0 ? combatants.length : next, 0, one)
  }
  return reordered(encounter, combatants, findById(breaking, encounter.activeId) !== undefined)
}

/** The first turn finds everybody in order; later, the DM decides when those who joined take their place. */
const inTurnOrder = (encounter: Encounter) =>
  indexOfId(encounter.combatants, encounter.activeId) < 0 ? sortInitiative(encounter) : encounter

export function giveTurn(encounter: Encounter, activeId: string): Encounter {
  return { ...inTurnOrder(encounter), activeId }
}

/** Defeated enemies and creatures have no more turns. Characters roll against death in theirs. */
export const hasTurns = (one: Combatant) => one.hp !== 0 || isCharacter(one)

export function nextTurn(encounter: Encounter): Encounter {
  return passToNextAlive(encounter, 1)
}

export function previousTurn(encounter: Encounter): Encounter {
  return passToNextAlive(encounter, -1)
}

/** Some leave the fight. Whose turn it was gives it to the next who stays and has turns, where that begins a round, too. */
export function withoutCombatants(encounter: Encounter, leaving: ReadonlySet<string>): Encounter {
  const stays = ({ id }: Combatant) => !leaving.has(id)
  const combatants = encounter.combatants.filter(stays)
  if (combatants.length === 0) return { ...encounter, combatants, activeId: '' }
  const heirs = combatants.some(hasTurns) ? combatants.filter(hasTurns) : combatants
  let passed = encounter
  if (leaving.has(encounter.activeId))
    do passed = passTurn(passed, 1)
    while (!findById(heirs, passed.activeId))
  return { ...passed, combatants }
}

function passToNextAlive(encounter: Encounter, by: 1 | -1): Encounter {
  const passed = passTurn(encounter, by)
  const acting = findById(passed.combatants, passed.activeId)
  const isOver = !acting || hasTurns(acting) || !passed.combatants.some(hasTurns)
  return isOver ? passed : passToNextAlive(passed, by)
}

/** The round counts on only when the turn passes between the last combatant and the first. */
function passTurn(encounter: Encounter, by: 1 | -1): Encounter {
  const ordered = inTurnOrder(encounter)
  const { combatants, activeId, round } = ordered
  const active = indexOfId(combatants, activeId)
  const following = active < 0 ? undefined : combatants[active + by]
  const next = following ?? combatants.at(by === 1 ? 0 : -1)
  if (!next) return encounter
  return { ...ordered, activeId: next.id, ...(active >= 0 && !following && { round: Math.max(1, round + by) }) }
}
