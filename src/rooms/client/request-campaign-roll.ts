import type { CharacterRoll, RollLogPage, RollRequest } from '#model/records/characters/character-roll.ts'
import { must } from '#model/base/refusal.ts'
import { expectRoomSeat } from '#storage/device/room/room-seat.ts'
import { assertNotPreviewing } from '#storage/state/preview.ts'
import { roomCredentials } from '../room-state-store.ts'
import { askForRolls } from './ask-room.ts'
import { onceMoreIfBusy } from './submit.ts'
import { orWayOut } from './way-out.ts'

type Asked =
  | ({ purseId: string } & RollRequest)
  /** Without a character, the whole campaign's. */
  | { purseId?: string; log: true; before?: number }

/** Asks the room for a roll, or for a log. */
export function requestCampaignRoll(request: { purseId?: string; log: true; before?: number }): Promise<RollLogPage>
export function requestCampaignRoll(request: { purseId: string } & RollRequest): Promise<CharacterRoll>
export async function requestCampaignRoll(request: Asked): Promise<unknown> {
  const { pending } = expectRoomSeat()
  // One that was just created may wait for the end of the turn: the room doesn't know it yet.
  const isNew = pending.some(
    (command) =>
      command.kind === 'patch' &&
      command.changes.some(({ store, id, before }) => store === 'purses' && id === request.purseId && before === null),
  )
  if (!('log' in request)) {
    assertNotPreviewing()
    must(
      !isNew && !pending.some((command) => command.kind === 'character' && command.purseId === request.purseId),
      'Submit your pending character changes before rolling.',
    )
  } else if (isNew) return { rolls: [], more: false } satisfies RollLogPage
  const question = { ...roomCredentials(), ...request }
  return orWayOut(() => onceMoreIfBusy(() => askForRolls(question)))
}
