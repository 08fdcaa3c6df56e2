import { findById, indexOfId } from '../../base/index-of-id.ts'
import { type Combatant, isCharacter } from '../../records/encounters/combatant.ts'
import type { Encounter } from '../../records/encounters/encounter.ts'

/** Below every initiative that can be rolled. */
const notRolled = -1001

/**
 * Highest initiative first; equal ones keep their order, and who hasn't rolled comes last. Whoever breaks a tie with 14.5
 * has said where that one stands: from then on it's 14, since no roll is a fraction.
 */
export function sortInitiative(encounter: Encounter): Encounter {
  const sorted = encounter.combatants.toSorted((a, b) => (b.initiative ?? notRolled) - (a.initiative ?? notRolled))
  const combatants = sorted.map((one) => (breaksTie(one) ? { ...one, initiative: Math.floor(one.initiative) } : one))
  return { ...encounter, combatants }
}

const breaksTie = (one: Combatant): one is Combatant & { initiative: number } => (one.initiative ?? 0) % 1 !== 0

export const withoutTieBreaks = (encounter: Encounter) =>
  encounter.combatants.some(breaksTie) ? sortInitiative(encounter) : encounter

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

/** Some leave the fight. Whose turn it was gives it to the next who stays, where that begins a round, too. */
export function withoutCombatants(encounter: Encounter, leaving: ReadonlySet<string>): Encounter {
  const stays = ({ id }: Combatant) => !leaving.has(id)
  const combatants = encounter.combatants.filter(stays)
  if (combatants.length === 0) return { ...encounter, combatants, activeId: '' }
  let passed = encounter
  while (leaving.has(passed.activeId)) passed = passTurn(passed, 1)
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
