import { must, parseOrRefuse, refuse } from '#model/base/refusal.ts'
import { isRecord } from '#model/base/is-record.ts'
import { commandSchema } from '#model/engine/vocabulary.ts'
import { readJsonFile } from '#platform/read-json-file.ts'
import { downloadJson } from '#platform/save-file.ts'
import { readCampaign } from '#storage/db/change-table.ts'
import { describeRecoveryCommand } from '#storage/device/room/recovery-preview.ts'
import { closeWaiting, expectRoomSeat, saveRoomSeat } from '#storage/device/room/room-seat.ts'
import { noteDone } from '#storage/device/room/done-at.ts'
import { sameRoomCommand } from '#storage/device/room/same-room-command.ts'
import { assertNotPreviewing } from '#storage/state/preview.ts'
import { getRoomState, publishRoomState } from '../room-state-store.ts'
import { applyChange } from './apply-answer.ts'
import { sectionedSeatAction } from './ask-room.ts'
import { sendPending } from './send-pending.ts'
import { mostPending, withNewBatch } from './submit.ts'
import { withRoomWriteLock } from './write-lock.ts'

/*
 * What this seat did and the room doesn't have: as a file, and back into the same seat.
 */

/** Says in a line each what the room doesn't have yet. */
export async function describePendingActions(): Promise<string[]> {
  const tables = [await readCampaign()]
  return expectRoomSeat().pending.map((command) => describeRecoveryCommand(command, tables))
}

/** Gives whether the user kept the file. */
export function exportPendingActions(): Promise<boolean> {
  const { code, seatId, batchId, pending: commands } = closeWaiting()
  const doneAt = commands.map(({ id }) => noteDone(id))
  const file = { code, seatId, batchId, commands, doneAt, exportedAt: Date.now() }
  return downloadJson(`coinreckon-pending-${code}.json`, file)
}

const mostBytes = 2_000_000

/** Gives how many of the file's actions the room has now, or will get. */
export async function importRecoveryFile(file: Blob): Promise<number> {
  assertNotPreviewing()
  must(file.size <= mostBytes, 'Recovery file is too large.')
  const saved = await readJsonFile(file, 'This recovery file cannot be read.')
  return withRoomWriteLock(async () => {
    assertNotPreviewing()
    const seat = expectRoomSeat()
    const { code, seatId, commands, doneAt } = isRecord(saved) ? saved : {}
    if (code !== seat.code || !Array.isArray(commands))
      refuse('This recovery file belongs to a different campaign code.')
    must(
      seat.pending.length + commands.length <= mostPending,
      'Submit the current pending actions before importing more.',
    )
    const read = commands.map((command) => parseOrRefuse(commandSchema, command))
    must(
      seatId === undefined || seatId === seat.seatId,
      'These device changes belong to a different seat. Review them with the DM instead of replaying them here.',
    )
    const known = new Map(seat.pending.map((command) => [command.id, command]))
    const added = read.filter((command) => {
      const own = known.get(command.id)
      must(
        !own || sameRoomCommand(own, command),
        'This recovery file contains conflicting changes for a pending action. Export both copies and resolve them with the DM.',
      )
      return !own
    })
    const times = Array.isArray(doneAt) ? doneAt : []
    for (const [index, { id }] of read.entries())
      if (Number.isFinite(times[index]) && added.some((command) => command.id === id)) noteDone(id, times[index])
    if (added.length > 0) saveRoomSeat(withNewBatch(seat, [...seat.pending, ...added]))
    publishRoomState({ pending: seat.pending.length + added.length, status: 'pending', error: '' })
    const sent = sendPending()
    // What the room can't keep for the end of the turn stays pending here, as the state tells.
    const refused = await (getRoomState().live ? sent : sent.catch(() => []))
    return read.filter(({ id }) => refused.every(({ command }) => command.id !== id)).length
  })
}

/** Drops what this seat did in its turn, here and in the room. */
export const discardPendingOnServer = () => withRoomWriteLock(discardPending)

/** Callers hold the write lock. */
export async function discardPending(): Promise<void> {
  const { code, token, seatId, pending } = expectRoomSeat()
  await applyChange(await sectionedSeatAction({ code, token, action: 'discard', seatId }), pending)
}
