import { onePress } from '#platform/one-press.ts'
import { toast } from '#platform/toasts.ts'
import { encounterRequest, whoLeft } from '#ledger/encounters/encounter-request.ts'
import { assertTurn } from '#ledger/guards.ts'
import { reportFailure, runCommand } from '#ledger/run.ts'
import { findById } from '#model/base/index-of-id.ts'
import { getSnapshot } from '#ledger/snapshot.ts'
import { refuse } from '#model/base/refusal.ts'
import { sameParts } from '#model/base/same-parts.ts'
import { freeName } from '#model/base/tell-apart.ts'
import { type Combatant, newCustomEnemy } from '#model/records/encounters/combatant.ts'
import type { Encounter } from '#model/records/encounters/encounter.ts'
import { characterCombatant } from '#model/rules/encounters/party-combatants.ts'
import { withoutCombatants } from '#model/rules/encounters/turns.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import type { MapToken } from '#model/records/world/map-token.ts'
import { tokenCombatKey } from '#model/rules/maps/map-combat.ts'

const isLed = ({ controllerPurseIds = [] }: MapToken) => controllerPurseIds.length > 0

/** Whom players lead, such as a familiar or a charmed enemy, fights on their side, and is worth no experience meanwhile. */
function withSideOf(token: MapToken, one: Combatant): Combatant {
  const { side, ownSide = side } = one
  return isLed(token) ? { ...one, side: 'ally', ownSide } : { ...one, side: ownSide, ownSide: undefined }
}

function combatantOf(token: MapToken): Combatant {
  const id = tokenCombatKey(token)
  const { table } = getSnapshot()
  const purse = token.kind === 'character' && table && findById(table.purses, id)
  const isOurs = token.kind === 'character' || token.kind === 'ship'
  const other = { side: isOurs ? 'ally' : 'enemy', source: 'Map token' } as const
  return {
    ...(purse ? characterCombatant(table, purse) : { ...newCustomEnemy(id), ...other }),
    ...(token.sizeClass && { size: token.sizeClass }),
  }
}

/** Lets tokens fight in the encounter of their map, and says how many joined. */
export function addTokensToInitiative(map: MapRecord, encounterId: string | undefined, tokens: readonly MapToken[]) {
  return changeTracker(async () => {
    const id = encounterId ?? refuse('Start an encounter on this map first (Initiative › Start encounter here).')
    // Their tokens are to tell of it, too: players would read of somebody unknown who acts.
    if (tokens.some((token) => token.kind !== 'character' && token.encounterId !== id)) assertTurn()
    const others = await comeFromOtherFights(id, tokens)
    const labels = new Map<string, string>()
    const count = await changeCombatants(id, (body) => {
      const combatants = [...body.combatants]
      // Players read the tokens' names, which the tracker may have changed.
      const names = (map.tokens ?? [])
        .filter((token) => token.encounterId === id && findById(combatants, tokenCombatKey(token)))
        .map(({ label }) => ({ name: label }))
      for (const token of tokens) {
        const isCharacter = token.kind === 'character'
        const key = tokenCombatKey(token)
        if (findById(combatants, key)) continue
        const name = isCharacter ? token.label : freeName(token.label, [...combatants, ...names])
        labels.set(token.id, name)
        // Whoever fled comes back as they were. In another fight, a character's sheet tells.
        const back = findById(others, key) ?? findById(whoLeft(isCharacter ? id : undefined), key)
        const one = back ? { ...back, name: freeName(back.name, combatants) } : { ...combatantOf(token), name }
        combatants.push(withSideOf(token, one))
      }
      return { ...body, combatants }
    })
    const edits = tokens.flatMap((before) => {
      const label = labels.get(before.id) ?? before.label
      const token = { ...before, label, encounterId: id, combatantId: tokenCombatKey(before) }
      const isLinked = before.encounterId === id && before.combatantId === token.combatantId && before.label === label
      // A character is found by its purse.
      return before.kind === 'character' || isLinked ? [] : { tokenId: before.id, before, token }
    })
    if (edits.length > 0) await runCommand({ kind: 'map-tokens-edit', mapId: map.id, edits })
    return count > 0 ? `Added ${count} to initiative` : 'Already in initiative'
  })
}

/**
 * Tells who tokens are in other fights, and ends their turns there: through a door, they take their wounds along. Who fell
 * there is still dead, and worth experience only there.
 */
async function comeFromOtherFights(encounterId: string, tokens: readonly MapToken[]): Promise<Combatant[]> {
  const keys = new Set(tokens.filter(({ kind }) => kind !== 'character').map(tokenCombatKey))
  const found: Combatant[] = []
  for (const id of new Set(tokens.map((token) => token.encounterId))) {
    if (id === undefined || id === encounterId) continue
    // It may be deleted by now.
    const fight = await encounterRequest('encounters/detail', { id }).catch(() => undefined)
    const there = fight?.body.combatants.filter((one) => keys.has(one.id)) ?? []
    const alive = there.filter(({ hp }) => hp > 0)
    found.push(...there.map((one) => ({ ...one, initiative: null, ...(one.hp === 0 && { cr: 0, xp: 0 }) })))
    const leaving = new Set(alive.map((one) => one.id))
    if (fight?.status === 'active') await changeCombatants(id, (body) => withoutCombatants(body, leaving))
  }
  return found
}

/** Takes tokens out of the encounter of their map. They stay where they are. */
export async function removeTokensFromCombat(encounterId: string | undefined, tokens: readonly MapToken[]) {
  if (encounterId === undefined) return
  await changeTracker(async () => {
    const leaving = new Set(tokens.map(tokenCombatKey))
    const count = await changeCombatants(encounterId, (body) => withoutCombatants(body, leaving))
    return count < 0 ? `Removed ${-count} from combat` : 'Not in combat'
  })
}

/** Players are given somebody in the middle of a fight, or the DM takes them back. */
export async function changeSides(before: MapToken, token: MapToken): Promise<void> {
  const { encounterId, combatantId } = token
  if (encounterId === undefined || isLed(before) === isLed(token)) return
  const change = (one: Combatant) => (one.id === combatantId ? withSideOf(token, one) : one)
  // The fight may be over, or deleted.
  await changeCombatants(encounterId, (body) => ({ ...body, combatants: body.combatants.map(change) })).catch(() => 0)
}

/** Saves another list of combatants, and says by how many it grew. */
async function changeCombatants(id: string, change: (body: Encounter) => Encounter): Promise<number> {
  const { revision, body } = await encounterRequest('encounters/detail', { id })
  const encounter = change(body)
  const growth = encounter.combatants.length - body.combatants.length
  if (!sameParts(encounter, body)) await encounterRequest('encounters/save', { id, revision, encounter, before: body })
  return growth
}

const changeTracker = (change: () => Promise<string>) =>
  reportFailure(async () => toast.success(await onePress(change)), 'The tracker could not be updated. Try again.')
