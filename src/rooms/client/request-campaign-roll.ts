import type { CharacterRoll, RollLogPage, RollRequest } from '#model/records/characters/character-roll.ts'
import { findById } from '#model/base/index-of-id.ts'
import { must } from '#model/base/refusal.ts'
import { sameParts } from '#model/base/same-parts.ts'
import { characterSheetView, importedSheetOf } from '#model/rules/characters/character-sheet-view.ts'
import { unseenChange } from '#model/rules/characters/character-rolls.ts'
import { sheetRollFormula } from '#model/rules/dice/sheet-roll-formula.ts'
import { readCampaign } from '#storage/db/change-table.ts'
import { expectRoomSeat } from '#storage/device/room/room-seat.ts'
import { assertNotPreviewing } from '#storage/state/preview.ts'
import { getRoomState, roomCredentials } from '../room-state-store.ts'
import { askForRolls } from './ask-room.ts'
import { pollRoom } from './refresh-room.ts'
import { commitPending } from './send-pending.ts'
import { onceMoreIfBusy } from './submit.ts'
import { orWayOut } from './way-out.ts'
import { withRoomWriteLock } from './write-lock.ts'

type Asked =
  | ({ purseId: string } & RollRequest)
  /** Without a character, the whole campaign's. */
  | { purseId?: string; log: true; before?: number }

/** Asks the room for a roll, or for a log. */
export function requestCampaignRoll(request: { purseId?: string; log: true; before?: number }): Promise<RollLogPage>
export function requestCampaignRoll(request: { purseId: string } & RollRequest): Promise<CharacterRoll>
export async function requestCampaignRoll(request: Asked): Promise<unknown> {
  if (!('log' in request)) {
    assertNotPreviewing()
    const waits = () => isNew(request.purseId) || isChanged(request.purseId)
    const { live, mine } = getRoomState()
    // Whoever is hit in their own turn may still strike back in it.
    if (waits() && !live && mine) await withRoomWriteLock(commitPending)
    must(!waits(), 'Submit your pending character changes before rolling.')
  } else if (isNew(request.purseId)) return { rolls: [], more: false } satisfies RollLogPage
  const ask = (question: Asked) =>
    orWayOut(() => onceMoreIfBusy(() => askForRolls({ ...roomCredentials(), ...question })))
  return ask(request).catch(async (error: unknown) => {
    if ('log' in request || !(error instanceof Error && error.message === unseenChange)) throw error
    // The DM has just written a wound there, and asks for a save: it is the same roll.
    const seen = await rolledFrom(request)
    await pollRoom()
    const { revision, roll } = await rolledFrom(request)
    if (seen.revision !== request.revision || !sameParts(seen.roll, roll)) throw error
    return ask({ ...request, revision })
  })
}

/** What would be rolled by the sheet as this device has it. */
async function rolledFrom({ purseId, kind, key = '' }: { purseId: string } & RollRequest) {
  const table = await readCampaign()
  const purse = findById(table.purses, purseId)
  const sheet = purse && characterSheetView(purse, table.holdings, importedSheetOf(table, purseId))
  return {
    revision: purse?.sheetRevision ?? 0,
    roll: kind !== 'custom' && sheet && sheetRollFormula(sheet, kind, key),
  }
}

/** One that was just created may wait for the end of the turn: the room doesn't know it yet. */
function isNew(purseId?: string): boolean {
  return expectRoomSeat().pending.some(
    (command) =>
      command.kind === 'patch' &&
      command.changes.some(({ store, id, before }) => store === 'purses' && id === purseId && before === null),
  )
}

function isChanged(purseId: string): boolean {
  return expectRoomSeat().pending.some((command) => command.kind === 'character' && command.purseId === purseId)
}
