import { readRoomSeat } from '#storage/device/room/room-seat.ts'
import { getRoomState, markAttention, publishSeat } from './room-state-store.ts'

/**
 * The client of shared rooms, which most windows never need: it loads with the first seat, and behind the first picture
 * of the campaign that the device has.
 */
export const loadRoomClient = () => import('./client/room-client.ts')

export const loadRoomTools = () => import('./client/room-tools.ts')

export type RoomTools = Awaited<ReturnType<typeof loadRoomTools>>

/**
 * Returns this window to its seat in a room, if it has one. From the first moment on, nothing that is done here passes the
 * room by.
 */
export async function resumeRoomOnLoad(): Promise<void> {
  const seat = readRoomSeat()
  if (seat) publishSeat(seat)
  // Without a seat there is something to do only where the last campaign was played in a room.
  else if (!getRoomState().joined) return
  try {
    const client = await loadRoomClient()
    client.startRoomPolling()
    await client.refreshRoom()
  } catch (error) {
    markAttention(error)
  }
}
