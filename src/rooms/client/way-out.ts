import { readRoomSeat } from '#storage/device/room/room-seat.ts'
import { wayOnWithoutRoom } from '#storage/state/room-link.ts'
import { markAttention } from '../room-state-store.ts'
import { isUnreached } from './ask-room.ts'

/** Does what only the room can do. A DM who can't reach it is told how to go on without. */
export async function orWayOut<Answer>(ask: () => Promise<Answer>): Promise<Answer> {
  try {
    return await ask()
  } catch (error) {
    if (!isUnreached(error) || readRoomSeat()?.role !== 'dm') throw error
    // The button stands there as long as something is wrong with the room.
    markAttention(error)
    throw new Error(`${error.message} ${wayOnWithoutRoom}`, { cause: error })
  }
}
