import { randomId } from '#contract/cryptography.ts'
import { ServerRefusal } from '#contract/call-server.ts'
import { must } from '#model/base/refusal.ts'
import type { Command } from '#model/engine/vocabulary.ts'
import { expectRoomSeat, type RoomSeat, saveRoomSeat } from '#storage/device/room/room-seat.ts'
import { getRoomState, hasPendingCommands, markAttention, publishRoomState } from '../room-state-store.ts'
import { applyRoomResponse } from './apply-answer.ts'
import { sectionedBatchSubmit, sectionedMessageSubmit } from './ask-room.ts'
import { isAccessEnded, refreshRoomState } from './refresh-room.ts'
import { withRoomWriteLock } from './write-lock.ts'

/** How many actions a seat may have waiting. */
export const mostPending = 100

type Batch = Parameters<typeof sectionedBatchSubmit>[0]

function isBusy(error: unknown): boolean {
  const message = error instanceof Error ? error.message : ''
  return message.includes('The table changed.') || message.startsWith('The campaign is busy.')
}

/** Whether the room has judged an action and said no. One that it never got to may still be taken. */
export function isRefusedByRoom(error: unknown): boolean {
  return error instanceof ServerRefusal && !isBusy(error) && !isAccessEnded(error)
}

/** Sends a batch, and once more to a room that was busy. */
async function submitWithRetry(batch: Batch, submit = sectionedBatchSubmit): ReturnType<typeof sectionedBatchSubmit> {
  try {
    return await submit(batch)
  } catch (error) {
    if (!isBusy(error)) throw error
    // Those who were refused together must not come back together.
    await new Promise((done) => setTimeout(done, 150 + Math.random() * 250))
    return submit(batch)
  }
}

/** Sends commands that never wait with the others, under an id of their own. Callers hold the write lock. */
export async function submitAlone(batchId: string, commands: readonly Command[], check?: () => void): Promise<void> {
  const { code, token } = expectRoomSeat()
  const answer = await submitWithRetry({ code, token, batchId, commands: [...commands] })
  check?.()
  await applyRoomResponse(answer)
}

/** Sends a message of this seat, whatever else waits. It is safe to send again: the room takes it once. */
export function sendCommandNow(command: Command, { code, seatId }: Pick<RoomSeat, 'code' | 'seatId'>): Promise<void> {
  return withRoomWriteLock(async () => {
    const seat = expectRoomSeat()
    must(seat.code === code && seat.seatId === seatId, 'This message belongs to another room. It was not sent.')
    const { token } = seat
    const batch = { code, token, batchId: command.id, commands: [command] }
    await applyRoomResponse(await submitWithRetry(batch, sectionedMessageSubmit))
  })
}

/** Sends all that is pending for good, and may end the turn with it. */
export async function submitBatch(endTurn = false): Promise<void> {
  publishRoomState({ status: 'saving', error: '' })
  await tellingFailure(async () => {
    const { code, token, batchId, pending } = expectRoomSeat()
    await applyRoomResponse(await submitWithRetry({ code, token, batchId, commands: [...pending], endTurn }), pending)
  })
}

/** Lets the room keep what is pending until the turn ends. */
async function stagePending(): Promise<void> {
  const { code, token, batchId, pending } = expectRoomSeat()
  if (pending.length === 0) return
  await tellingFailure(async () => {
    await applyRoomResponse(await submitWithRetry({ code, token, batchId, commands: [...pending], stage: true }))
  })
}

async function tellingFailure(send: () => Promise<void>): Promise<void> {
  try {
    await send()
  } catch (error) {
    markAttention(error)
    throw error
  }
}

/** Sends what is pending, as the room's mode wants it. */
export function sendPending(): Promise<void> {
  return getRoomState().live ? submitBatch() : stagePending()
}

/** Tries again with what is pending. */
export function submitPending(): Promise<void> {
  return withRoomWriteLock(async () => {
    await refreshRoomState()
    if (!hasPendingCommands()) return
    publishRoomState({ status: 'saving', error: '' })
    try {
      await sendPending()
    } catch (error) {
      const isTaken = error instanceof Error && error.message.startsWith(takenBatch)
      if (!isTaken) throw error
      saveRoomSeat(withNewBatch(expectRoomSeat()))
      await sendPending()
    }
  })
}

const takenBatch = 'This batch ID was already used for different actions.'

/** A batch id stands for what was sent under it: whenever that changes, it must be another one. */
export function withNewBatch(seat: RoomSeat, pending = seat.pending): RoomSeat {
  return { ...seat, pending, batchId: randomId() }
}

export function endTurn(): Promise<void> {
  return withRoomWriteLock(() => submitBatch(true))
}
