import { randomId } from '#contract/cryptography.ts'
import { ServerRefusal } from '#contract/call-server.ts'
import type { Command } from '#model/engine/vocabulary.ts'
import { agesOf } from '#storage/device/room/done-at.ts'
import { expectRoomSeat, readRoomSeat, type RoomSeat } from '#storage/device/room/room-seat.ts'
import { dropFromOutboxes, waitingMessages } from '../chat/chat-outbox.ts'
import { applyChange } from './apply-answer.ts'
import { sectionedBatchSubmit } from './ask-room.ts'
import { noteArrival } from './poll-loop.ts'
import { isAccessEnded } from './refresh-room.ts'
import type { SavedChange } from './saved-change.ts'
import { withRoomWriteLock } from './write-lock.ts'

/** How many actions a seat may have waiting. */
export const mostPending = 100

type Batch = Parameters<typeof sectionedBatchSubmit>[0] & { commands: Command[] }

/** Whether a room that won't have it now may take it in a moment, such as when others behind the same address ask for much. */
export function isBusy(error: unknown): boolean {
  return (
    error instanceof Error && /The table changed\.|^The campaign is busy\.|^Too many requests came/.test(error.message)
  )
}

/** Whether the room has judged an action and said no. One that it never got to may still be taken. */
export function isRefusedByRoom(error: unknown): error is ServerRefusal {
  return error instanceof ServerRefusal && !isBusy(error) && !isAccessEnded(error)
}

/** Whether the room won't have an action whenever it comes. What it refuses for the moment, or the seat, may still wait. */
export function isRefusedForGood(error: unknown): error is ServerRefusal {
  if (!(error instanceof ServerRefusal) || isBusy(error) || isTakenBatch(error)) return false
  return error.status === 409 || error.status === 413
}

export function isTakenBatch(error: unknown): boolean {
  return error instanceof Error && error.message.startsWith('This batch ID was already used for different actions.')
}

/** Sends a batch, and once more to a room that was busy. */
export async function submitWithRetry(batch: Batch): Promise<SavedChange> {
  const change = await onceMoreIfBusy(() => sectionedBatchSubmit({ ...agesOf(batch.commands), ...batch }))
  noteArrival()
  return change
}

/** Asks a room for something that counts once however often it is asked, and does so again when the room was busy. */
export async function onceMoreIfBusy<Answer>(ask: () => Promise<Answer>): Promise<Answer> {
  try {
    return await ask()
  } catch (error) {
    if (!isBusy(error)) throw error
    // Those who were refused together must not come back together.
    await new Promise((done) => setTimeout(done, 150 + Math.random() * 250))
    return ask().catch((again: unknown) => {
      // Nobody has judged it: a refusal would be told as the room's no.
      throw isBusy(again) ? new Error((again as Error).message, { cause: again }) : again
    })
  }
}

/** Sends commands that never wait with the others, under an id of their own. Callers hold the write lock. */
export async function submitAlone(batchId: string, commands: readonly Command[]): Promise<void> {
  const { code, token } = expectRoomSeat()
  await applyChange(await submitWithRetry({ code, token, batchId, commands: [...commands] }))
}

/** Sends a message of this seat, whatever else waits. It is safe to send again: the room takes it once. */
export function sendCommandNow(command: Command, { code, seatId }: Pick<RoomSeat, 'code' | 'seatId'>): Promise<void> {
  return withRoomWriteLock(async () => {
    const seat = expectRoomSeat()
    // No refusal: it waits until its writer is back.
    if (seat.code !== code || seat.seatId !== seatId) throw new Error('This message belongs to another room.')
    const { token } = seat
    const batch = { code, token, batchId: command.id, commands: [command] }
    await applyChange(await submitWithRetry(batch))
  })
}

/**
 * What somebody wrote without a connection goes out before this window leaves the room: it would wait until its writer is
 * back. Callers hold the write lock.
 */
export async function sendLeftMessages(): Promise<void> {
  const seat = readRoomSeat()
  if (!seat) return
  const { code, token } = seat
  for (const { command } of waitingMessages(seat)) {
    const isSent = await submitWithRetry({ code, token, batchId: command.id, commands: [command] }).then(
      () => true,
      () => false,
    )
    if (!isSent) return
    dropFromOutboxes((id) => id === command.id)
  }
}

/** A batch id stands for what was sent under it: whenever that changes, it must be another one. */
export function withNewBatch(seat: RoomSeat, pending = seat.pending): RoomSeat {
  return { ...seat, pending, batchId: randomId() }
}
