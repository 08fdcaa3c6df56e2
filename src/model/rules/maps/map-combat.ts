import { findById } from '../../base/index-of-id.ts'
import type { Rights } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { Combatant } from '../../records/encounters/combatant.ts'
import type { Encounter } from '../../records/encounters/encounter.ts'
import type { EncounterStatus } from '../../records/encounters/kept-encounter.ts'
import type { MapCombatHud, MapCombatOrder } from '../../records/world/map-combat.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import type { MapToken } from '../../records/world/map-token.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { hasDied } from '../characters/rest.ts'
import { hasTurns } from '../encounters/turns.ts'
import { isHero, isPlayerCharacter } from '../party/character-placement.ts'
import { secretPeopleFor } from '../party/secret-people.ts'
import { isActingToken, isOwnToken, mapMovementMode, type MovementMode } from './movement.ts'
import { tokenOf } from './token-squares.ts'

/** An encounter that is played on a map. */
export interface Fight {
  id: string
  status: EncounterStatus
  body: Pick<Encounter, 'round' | 'activeId' | 'combatants'>
}

/** What tells whose token is whose combatant; combatants that are made from tokens get it as their id. */
export function tokenCombatKey({ id, kind, entityId, combatantId }: MapToken): string {
  return (kind === 'character' ? entityId : undefined) ?? combatantId ?? id
}

export function combatStatus(status: EncounterStatus): MapCombatHud['status'] {
  return status === 'draft' || status === 'active' ? status : 'concluded'
}

const combatOn = ({ id: mapId }: MapRecord, { status, body }: Fight) => ({
  mapId,
  status: combatStatus(status),
  round: body.round,
})

/** How a fight on a map goes, as far as the party sees it. */
export function mapCombatHud(map: MapRecord, fight: Fight): MapCombatHud {
  const acting = map.tokens?.find(
    (token) => token.visibility === 'party' && isActingToken(token, fight.id, fight.body.activeId),
  )
  return { ...combatOn(map, fight), ...(acting && { activeTokenId: acting.id }) }
}

/**
 * The order of a fight for somebody who sees the map like this. The tokens tell who is there, by their own names: the
 * tracker may call a combatant what players don't know yet. How somebody fares, only their player reads. Everybody hears of
 * the whole party, also round a corner and on another floor, but not of whom the DM hides, nor of a group that keeps its
 * ways to itself: of that, those hear who fight beside it.
 */
export function mapCombatOrder(
  map: MapRecord,
  fight: Fight,
  viewer: Rights,
  /** As the DM knows it. */
  table: CampaignTable,
): MapCombatOrder {
  const { maps, combat } = readWorld(table.journal.world)
  // Without squares, it doesn't matter where figures were left.
  const places = combat?.mode === 'theatre' ? maps.filter(({ id }) => id === map.id) : maps
  const isFighting = fight.body.combatants.some(({ id }) => viewer.purseIds.includes(id))
  const secret = isFighting ? undefined : secretPeopleFor(table, viewer)
  const isHeard = (purse: Purse) =>
    viewer.purseIds.includes(purse.id) ||
    (isHero(table, purse) &&
      !secret?.has(purse.id) &&
      !places.some((place) => tokenOf(place, purse.id)?.visibility === 'dm'))
  const shown = (map.tokens ?? []).filter(({ visibility }) => visibility === 'party')
  const inOrder = fight.body.combatants.filter((one) => one.id === fight.body.activeId || hasTurns(one))
  const entries = inOrder.flatMap(({ id, initiative, hp, maxHp }) => {
    const token = shown.find((each) => isActingToken(each, fight.id, id))
    const purse = token ? undefined : findById(table.purses, id)
    if (!token && !(purse && isHeard(purse))) return []
    const own = token ? isOwnToken(token, viewer) : viewer.purseIds.includes(id)
    return {
      tokenId: token?.id ?? id,
      label: token?.label ?? purse?.name ?? '',
      initiative,
      active: id === fight.body.activeId,
      own,
      ...(own && { hp: Math.round(hp), maxHp: Math.round(maxHp) }),
    }
  })
  const isWaiting = findById(fight.body.combatants, fight.body.activeId) === undefined
  const fallen = fallenTokens(shown, fight).map(({ id }) => id)
  return {
    ...combatOn(map, fight),
    ...(isWaiting && { waiting: true }),
    ...(fallen.length > 0 && { fallen }),
    entries,
  }
}

type CombatEntry = MapCombatOrder['entries'][number]

/** What a player may do with tokens on a map now. */
export interface TurnMovement {
  mode: MovementMode
  combat: boolean
  /** Outside of a fight it is everybody's. */
  myTurn: boolean
  round?: number
  /** Nobody acts yet. */
  waiting?: true
  fallen?: readonly string[] | undefined
  acting?: CombatEntry
  /** The player's next own entry, and who acts right before it: unknown while somebody acts whom the player doesn't see. */
  next?: { label: string; after: string }
}

export function turnMovement(map: MapRecord, order: MapCombatOrder | undefined): TurnMovement {
  const mode = mapMovementMode(map)
  if (order?.mapId !== map.id) return { mode, combat: false, myTurn: true }
  const { round, entries, waiting, fallen } = order
  const known = { mode, ...(fallen && { fallen }) }
  if (order.status !== 'active') return { ...known, combat: false, myTurn: true }
  if (waiting) return { ...known, combat: true, round, myTurn: false, waiting }
  const acting = entries.find(({ active }) => active)
  const next = acting && nextOwn(entries, entries.indexOf(acting))
  return {
    ...known,
    combat: true,
    round,
    myTurn: acting?.own === true,
    ...(acting && { acting }),
    ...(next && { next }),
  }
}

function nextOwn(entries: readonly CombatEntry[], from: number): TurnMovement['next'] {
  const count = entries.length
  if (count < 2) return undefined
  const steps = Array.from({ length: count }, (_, step) => (from + step + 1) % count)
  const at = steps.find((index) => entries[index]?.own)
  return at === undefined ? undefined : { label: entries[at]?.label ?? '', after: entries.at(at - 1)?.label ?? '' }
}

/** A player's character, or a familiar or mount that the DM gave to one. */
const isPlayed = (table: CampaignTable, { kind, entityId, controllerPurseIds = [] }: MapToken) =>
  [kind === 'character' ? entityId : undefined, ...controllerPurseIds].some((id = '') => {
    const purse = findById(table.purses, id)
    return purse !== undefined && isPlayerCharacter(table, purse)
  })

/** The living whom players move on a map and who have no turn in its fight: they can't move there until they do. */
export function tokensWithoutTurn(
  table: CampaignTable,
  { tokens = [] }: MapRecord,
  combatants: readonly Pick<Combatant, 'id'>[],
): MapToken[] {
  return tokens.filter((token) => {
    const id = tokenCombatKey(token)
    const isDead = hasDied(findById(table.purses, id)?.sheet)
    return token.visibility === 'party' && isPlayed(table, token) && !isDead && !findById(combatants, id)
  })
}

/** What else stands on a map, as long as a fight there has only the party: its opponents are among them. */
export function tokensToFight(
  table: CampaignTable,
  { tokens = [] }: MapRecord,
  combatants: readonly Pick<Combatant, 'id'>[],
): MapToken[] {
  const ours = tokens.filter((token) => isPlayed(table, token))
  const isOurs = (id: string) => findById(table.purses, id) || ours.some((token) => tokenCombatKey(token) === id)
  if (!combatants.every(({ id }) => isOurs(id))) return []
  return tokens.filter((token) => (token.kind === 'creature' || token.kind === 'other') && !ours.includes(token))
}

/** The creatures that a fight has left dead on a map, where they look like the living of the next one. */
export function fallenTokens(tokens: readonly MapToken[] = [], { id, body }: Pick<Fight, 'id' | 'body'>): MapToken[] {
  const fallen = new Set(body.combatants.filter((one) => !hasTurns(one)).map((one) => one.id))
  return tokens.filter(
    ({ kind, encounterId, combatantId = '' }) => kind !== 'character' && encounterId === id && fallen.has(combatantId),
  )
}

/** The encounter that is played on a map, or was last. */
export function mapEncounterId(map: MapRecord, combat: { mapId: string; encounterId: string } | undefined) {
  return combat?.mapId === map.id ? combat.encounterId : map.encounterId
}
