import { isLostRoom } from '#contract/rooms/room-answers.ts'
import { must } from '#model/base/refusal.ts'
import { noteUnsentChange } from '#storage/db/room-copy.ts'
import { forgetLastSeat } from '#storage/device/room/last-seats.ts'
import { expectRoomSeat, readRoomSeat, saveRoomSeat } from '#storage/device/room/room-seat.ts'
import { assertNotPreviewing } from '#storage/state/preview.ts'
import { handBackFromSeat } from '../hand-back.ts'
import { getRoomState, hasPendingCommands } from '../room-state-store.ts'
import { sectionedSeatAction } from './ask-room.ts'
import { ensureFullHistory } from './full-history.ts'
import { addHistoryDeviceNotice } from './history-notice.ts'
import { exportPendingActions } from './pending-actions.ts'
import { refreshRoomState } from './refresh-room.ts'
import { resetToLocal } from './return-to-local.ts'
import { withNewBatch } from './submit.ts'
import { actAlone, withRoomWriteLock } from './write-lock.ts'

/*
 * The ways out of a room. They take their turn like every write: an answer that is being taken over would otherwise bring
 * the seat and its campaign back.
 */

/** The DM goes on alone with the device's copy, while players can still look at the room. */
export function leaveRoomOnline(): Promise<void> {
  return withRoomWriteLock(async () => {
    actAlone()
    const mayLeave = () => readRoomSeat()?.role === 'dm' && getRoomState().viewOnly
    must(
      mayLeave() && !hasPendingCommands(),
      'End the session and resolve pending actions before leaving the room online.',
    )
    await refreshRoomState()
    must(mayLeave(), 'The session has resumed. End it before leaving.')
    await ensureFullHistory('you are still in the room and nothing was changed')
    await resetToLocal(false)
  })
}

/** A player gives the character back. */
export function leaveRoom(): Promise<void> {
  return withRoomWriteLock(async () => {
    actAlone()
    must(!hasPendingCommands(), 'Export and resolve your pending actions before disconnecting.')
    const seat = readRoomSeat()
    must(seat?.role !== 'dm', 'The DM must end the session before leaving.')
    // Out of the room already: what is open here by now isn't the room's, and must not be emptied.
    if (!seat) return
    const { code, token, seatId } = seat
    await sectionedSeatAction({ code, token, action: 'leave', seatId }).catch((error: Error) => {
      // A server that lacks the room has no character to take back.
      if (!isLostRoom(error.message)) throw error
    })
    forgetLastSeat(seat)
    handBackFromSeat(seat)
    await resetToLocal(true)
  })
}

/**
 * Takes this device out of the room, which doesn't hear of it. `endRoom` ends the room for everybody first; if that fails,
 * the device stays. A poll in between would report the end to the person who chose it.
 */
export function disconnectRoom(keepCopy = false, endRoom?: () => Promise<unknown>): Promise<void> {
  return withRoomWriteLock(async () => {
    actAlone()
    await endRoom?.()
    const seat = readRoomSeat()
    // When a poll has heard of the room's end, this device is out of it, and the campaign here is the DM's own copy.
    if (!seat) return
    if (seat.pending.length > 0) await noteUnsentChange()
    await leaveByItself(keepCopy && seat.role === 'dm')
  })
}

async function leaveByItself(keepsCopy: boolean): Promise<void> {
  if (keepsCopy) await addHistoryDeviceNotice()
  await resetToLocal(!keepsCopy)
}

/** The same when the room can't be reached: what it doesn't have goes into a file first. */
export async function disconnectWithRecovery(): Promise<void> {
  assertNotPreviewing()
  const { batchId } = expectRoomSeat()
  const isSaved = await exportPendingActions()
  await withRoomWriteLock(async () => {
    actAlone()
    const seat = expectRoomSeat()
    must(
      // Another action may have joined while the file was being shared.
      isSaved && seat.batchId === batchId,
      'Share the recovery file before disconnecting. Pending actions are still on this device.',
    )
    // A DM's actions wait until the seat ends: where the page closes before, the room's next answer would undo them here.
    if (seat.role === 'player') saveRoomSeat(withNewBatch(seat, []))
    else if (seat.pending.length > 0) await noteUnsentChange()
    // A room that can't be reached may be back soon, and the seat with it.
    if (isLostRoom(getRoomState().error)) forgetLastSeat(seat)
    await leaveByItself(seat.role !== 'player')
  })
}
