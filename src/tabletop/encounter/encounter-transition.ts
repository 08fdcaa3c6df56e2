import type { EncounterDetail } from '#contract/encounters/encounter-requests.ts'
import { randomId } from '#contract/cryptography.ts'
import { encounterRequest } from '#ledger/encounters/encounter-request.ts'
import { runCommands } from '#ledger/run.ts'
import { makeRoom, storedWorld, turnTo } from '#ledger/encounters/make-room.ts'
import { showToPlayers } from '#maps/share-with-players.ts'
import { canonicalJson } from '#model/base/canonical-json.ts'
import { must } from '#model/base/refusal.ts'
import type { CombatPresentation } from '#model/records/world/combat-presentation.ts'
import type { MapCamera } from '#model/records/world/map-point.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { removeTokens, takeBackTokens } from '#model/rules/maps/token-placements.ts'
import { assertSeatContext, captureSeatContext, type SeatContext } from '#storage/device/room/seat-context.ts'

/*
 * An encounter comes onto a map in steps: the campaign notes what is planned, the encounter starts where it is kept, the
 * map opens. An answer can be lost after each of them, the page can be reloaded, another window can be faster. So every
 * step first looks at what is done already, and goes on from there.
 */

export interface EncounterPlan {
  encounterId: string
  /** Where it is fought. */
  map: MapRecord | undefined
  mode: CombatPresentation['mode']
  scaleConfirmed: boolean
  showPlayers: boolean
  /** The map is shared first where players can't open it yet. */
  sharesMap?: boolean
  /** Where the DM comes back to afterwards. */
  returnTo: { mapId: string; view: MapCamera }
}

export const startedNotice = 'Encounter started. The map is ready; physical location and campaign time are unchanged.'

interface Step {
  /** False: it waits until this seat's turn is submitted. */
  isDone: boolean
  notice: string
}

/** Whether a fight can come onto a map: one of the campaign that is open, and not over. */
export function assertPlayable({ code, readOnly, status }: EncounterDetail, begun: SeatContext): void {
  must(
    code === begun.code && !readOnly && (status === 'draft' || status === 'active'),
    'Choose a saved draft or active encounter in this campaign.',
  )
}

/** Takes a saved encounter onto a map, and starts it there. */
export async function startSavedEncounter(plan: EncounterPlan, ask = encounterRequest): Promise<Step> {
  const { encounterId, map, mode, scaleConfirmed, showPlayers, sharesMap = false, returnTo } = plan
  must(encounterId && map, 'Choose a saved encounter and map.')
  const isOnGrid = mode === 'grid'
  must(!isOnGrid || (map.grid && scaleConfirmed), 'Review and confirm this map’s calibrated grid scale.')
  must(!showPlayers || map.visible || sharesMap, 'Share the destination map before showing it to players.')
  const begun = captureSeatContext()
  const saved = await ask('encounters/detail', { id: encounterId })
  assertSeatContext(begun)
  assertPlayable(saved, begun)
  if (!(await makeRoom(begun, ask)))
    return { isDone: false, notice: 'Return from the last fight is pending. Submit your turn or resolve sync.' }
  if (showPlayers && !map.visible) await showToPlayers(map)
  const prepared: CombatPresentation = {
    id: randomId(),
    encounterId,
    encounterRevision: saved.revision,
    mapId: map.id,
    mode,
    phase: 'prepared',
    showPlayers,
    scaleConfirmed: isOnGrid,
    ...(isOnGrid && { gridFingerprint: canonicalJson(map.grid) }),
    returnMapId: returnTo.mapId,
    returnCamera: returnTo.view,
  }
  if (await turnTo(begun, null, prepared)) return finishOpening(prepared, ask)
  return {
    isDone: false,
    notice: 'Preparation is pending. Submit your turn or resolve sync, then finish opening the battle map.',
  }
}

/** Starts the encounter that was prepared, and opens its map; whatever of it is done stays as it is. */
export async function finishOpening(prepared: CombatPresentation, ask = encounterRequest): Promise<Step> {
  const begun = captureSeatContext()
  await startEncounterOnce(begun, prepared, ask)
  const { combat } = await storedWorld()
  must(combat?.id === prepared.id, 'The prepared encounter map changed. Reopen its current preparation.')
  if (combat.phase !== 'active' && !(await openMapOnce(begun, combat)))
    return {
      isDone: false,
      notice:
        'The encounter has started. Scene activation is pending: submit your turn or resolve sync, then finish opening the battle map.',
    }
  assertSeatContext(begun)
  return { isDone: true, notice: startedNotice }
}

async function startEncounterOnce(begun: SeatContext, prepared: CombatPresentation, ask: typeof encounterRequest) {
  const { encounterId: id, encounterRevision } = prepared
  const read = async (): Promise<EncounterDetail> => {
    const encounter = await ask('encounters/detail', { id })
    assertSeatContext(begun)
    must(
      encounter.id === id && encounter.code === begun.code && !encounter.readOnly,
      'This encounter is not writable in the current campaign.',
    )
    return encounter
  }
  const { revision, ...seen } = await read()
  let { status } = seen
  if (status === 'draft') {
    must(
      revision === encounterRevision,
      'The encounter changed after review. Cancel this prepared transition and review it again.',
    )
    const fault = await ask('encounters/start', { id, revision }).then(
      () => undefined,
      (refusal: unknown) => refusal,
    )
    ;({ status } = await read())
    // Another window was faster, or only the answer was lost.
    if (fault && status !== 'active') throw fault
  }
  must(status === 'active', 'This encounter is already concluded. Review its loot or return to exploration.')
}

/** False while it waits. */
async function openMapOnce(begun: SeatContext, combat: CombatPresentation): Promise<boolean> {
  try {
    return await turnTo(begun, combat, { ...combat, phase: 'active' })
  } catch (fault) {
    const now = (await storedWorld()).combat
    if (now?.id !== combat.id || now.phase !== 'active') throw fault
    return true
  }
}

/** Takes the table back to where it was. The fight itself, its tokens and the fog stay as they are. */
export async function returnToExploration(combat: CombatPresentation): Promise<Step> {
  const isDone = await turnTo(captureSeatContext(), combat, null)
  return {
    isDone,
    notice: isDone
      ? 'Returned to exploration. Encounter history, tokens and fog are retained.'
      : 'Return is pending. Submit your turn or resolve sync.',
  }
}

/**
 * An encounter that is about to be deleted can't go on standing on its map. Its creatures would look like those of the next
 * one there, and nothing would tell their hit points any more. Whom players lead stays, and so does whoever stood there
 * before they joined it. Gives the way to put them back.
 */
export async function takeOffMap(encounterId: string): Promise<() => Promise<unknown>> {
  const { combat, maps } = await storedWorld()
  if (combat?.encounterId === encounterId) await returnToExploration(combat)
  const left = maps.flatMap(({ id: mapId, grid, tokens = [] }) => {
    const creatures = tokens.filter(
      // Who joined it from the map has the token's id there.
      ({ id, kind, encounterId: fought, combatantId, controllerPurseIds = [] }) =>
        kind === 'creature' && fought === encounterId && combatantId !== id && controllerPurseIds.length === 0,
    )
    return grid ? { mapId, grid, tokens: creatures } : []
  })
  const commands = removeTokens(left)
  if (commands.length === 0) return async () => {}
  await runCommands(commands)
  return () => runCommands(takeBackTokens(commands))
}
