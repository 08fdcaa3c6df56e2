/*
 * Turns picked creatures into pairs of combatant and token, and brings them into a new or a saved
 * encounter. joinEncounter plans all positions first, then numbers the names, saves the encounter,
 * and returns the commands for the map, which the caller still has to run. Encounter and map are
 * thus changed one after the other, and the ids in each pair let a repeated call add only what
 * isn't there yet.
 */
import type { IndexedCreature } from '#contract/encounters/creature-index.ts'
import { randomId } from '#contract/cryptography.ts'
import { createEncounter } from '#ledger/encounters/create-encounter.ts'
import { encounterRequest } from '#ledger/encounters/encounter-request.ts'
import { getWholeTable } from '#ledger/snapshot.ts'
import { findById } from '#model/base/index-of-id.ts'
import { must, refuse } from '#model/base/refusal.ts'
import type { Combatant } from '#model/records/encounters/combatant.ts'
import { newEncounter } from '#model/records/encounters/encounter.ts'
import { planForParty } from '#model/rules/encounters/party-plan.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import { type MapRecord, mostTokens } from '#model/records/world/map-record.ts'
import type { MapToken } from '#model/records/world/map-token.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { withCombatants } from '#model/rules/encounters/with-combatants.ts'
import { type Formation, formationPlacement } from '#model/rules/maps/formation.ts'
import type { TokenPlacement } from '#model/rules/maps/token-placements.ts'
import { snappedTokenPosition, tokenSizePreset } from '#model/rules/maps/tokens.ts'
import { assertSeatContext, captureSeatContext } from '#storage/device/room/seat-context.ts'
import { placeCommands } from '../tools/placement.ts'
import { assertPlayable } from './encounter-transition.ts'

/**
 * The most that the panel's stepper allows for one creature; newCreatures itself takes any count
 * it is given.
 */
export const mostOfOneKind = 20

export interface CreaturePick {
  creature: IndexedCreature
  count: number
}

/** Somebody who joins a fight, and the token that shows them. Sent again with the same ids, nobody comes twice. */
export interface NewCreature {
  combatant: Combatant
  tokenId: string
}

export function newCreatures(picks: readonly CreaturePick[]): NewCreature[] {
  // Type and environments belong to the index and are left out of the combatant. Each call draws
  // new ids, so a caller who may try again must keep the result.
  return picks.flatMap(({ creature: { type: _, environments: _environments, ...creature }, count }) =>
    Array.from({ length: count }, () => ({ combatant: { ...creature, id: randomId() }, tokenId: randomId() })),
  )
}

/** Several of a kind are counted, on from those who are there already. */
function counted(joining: readonly Combatant[], others: readonly { name: string }[]): Combatant[] {
  // The number a name already uses up for a kind. For Wolf, the plain name counts as 1 and "Wolf
  // 4" as 4, while "Wolf Cub" and "Wolf 1234" give 0, as only one to three digits are read.
  const numberOf = (kind: string, { name }: { name: string }) =>
    name === kind
      ? 1
      : name.startsWith(`${kind} `)
        ? Number(/^\d{1,3}$/.exec(name.slice(kind.length + 1))?.[0] ?? 0)
        : 0
  const next = new Map<string, number>()
  return joining.map((combatant) => {
    const { name: kind } = combatant
    // The first of a kind looks for the highest number among the others, and later ones count on
    // from the map. With Wolf 1 to 3 present, two more find 3, then 4, and become Wolf 4 and Wolf
    // 5.
    const last = next.get(kind) ?? Math.max(0, ...others.map((other) => numberOf(kind, other)))
    next.set(kind, last + 1)
    // A single wolf with no other around keeps its plain name. Two that join together become Wolf
    // 1 and Wolf 2.
    const isOnly = last === 0 && joining.filter(({ name }) => name === kind).length === 1
    return isOnly ? combatant : { ...combatant, name: `${kind} ${last + 1}` }
  })
}

interface Crowd {
  map: MapRecord
  /** Around which they stand. */
  point: MapPoint
  formation: Formation
  creatures: readonly NewCreature[]
}

interface Joining extends Crowd {
  /** Empty for an encounter that is still to be created, by this name. */
  encounterId: string
  name: string
}

/**
 * Lets creatures join an encounter, and gives the commands that bring their tokens onto the map. Whether there is room for
 * all of them, in both places, is known before anything is saved.
 */
export async function joinEncounter(
  { map, point, formation, creatures, encounterId, name }: Joining,
  onCreated: (encounterId: string, name: string) => void,
): Promise<TokenPlacement[]> {
  // Noted before the first await and compared after each request, so that a changed seat stops the
  // work before commands for the wrong one are returned.
  const begun = captureSeatContext()
  // Comes before any request: a map without a grid or without room throws here, while nothing has
  // been saved.
  const placed = hiddenTokens({ map, point, formation, creatures })
  const combatants = creatures.map(({ combatant }) => combatant)
  /** Also of earlier fights: there would be two by one name. */
  const onMap = (map.tokens ?? []).map(({ label }) => ({ name: label }))
  const commandsFor = (id: string, fighting: readonly Combatant[]) => {
    const steps = placed.map((token) => {
      // The token takes the numbered name from the encounter, so that "Wolf 4" in the tracker is
      // also "Wolf 4" on the map.
      const label = findById(fighting, token.combatantId ?? '')?.name ?? token.label
      return { before: null, token: { ...token, label, encounterId: id } }
    })
    return map.grid ? placeCommands(map.id, map.grid, steps) : []
  }
  if (!encounterId) {
    // The combatants are put in before the encounter is created, so too many of them are refused
    // without leaving an empty encounter behind.
    const first = withCombatants({ ...newEncounter(planForParty(getWholeTable())), name }, counted(combatants, onMap))
    const id = await createEncounter(begun.code, first)
    assertSeatContext(begun)
    // Told at once, before the commands are returned: if the map then refuses the tokens, the
    // caller already has the id to try again with.
    onCreated(id, name)
    return commandsFor(id, first.combatants)
  }
  const saved = await encounterRequest('encounters/detail', { id: encounterId })
  assertSeatContext(begun)
  assertPlayable(saved, begun)
  const { body, revision } = saved
  // Those saved by an earlier attempt are found by id and left out. When all are there, nothing is
  // saved, but commands for tokens not yet on the map are still returned.
  const missing = combatants.filter(({ id }) => !findById(body.combatants, id))
  const encounter = withCombatants(body, counted(missing, [...body.combatants, ...onMap]))
  if (missing.length > 0)
    await encounterRequest('encounters/save', { id: encounterId, revision, encounter, before: body })
  assertSeatContext(begun)
  return commandsFor(encounterId, encounter.combatants)
}

/** The tokens that aren't on the map yet, where they will stand. */
function hiddenTokens({ map, point, formation, creatures }: Crowd): readonly MapToken[] {
  const { grid = refuse('This map has no combat grid.'), tokens: others = [] } = map
  // Column and row are provisional zeros until formationPlacement gives the tokens their real
  // cells.
  const tokens = creatures
    .filter(({ tokenId }) => !findById(others, tokenId))
    .map(({ tokenId, combatant: { id: combatantId, name: label, size } }): MapToken => ({
      id: tokenId,
      kind: 'creature',
      label,
      combatantId,
      column: 0,
      row: 0,
      visibility: 'dm',
      ...tokenSizePreset(size),
    }))
  must(others.length + tokens.length <= mostTokens, `A map can hold up to ${mostTokens} tokens.`)
  const start = { column: 0, row: 0 }
  // Where the point yields no position, the group gathers around the first cell.
  const anchor = snappedTokenPosition(grid, start, point) ?? start
  const { walls } = mapTabletopSettings(map)
  const plan = formationPlacement({ grid, others, tokens, anchor, formation, walls })
  // All or nobody: with 11 creatures for 10 free cells, none is placed.
  must(plan.unplaced === 0, 'There is no room here for every creature. Choose another spot.')
  return plan.tokens
}
