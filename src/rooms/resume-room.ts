import { refuse } from '#model/base/refusal.ts'
import { keepValue } from '#platform/device-values.ts'
import { forgetRoomSeat, readRoomSeat } from '#storage/device/room/room-seat.ts'
import { isOwnSeat } from '#storage/device/whose.ts'
import { awaitedKey } from './account-service/account-markers.ts'
import { getRoomState, markAttention, publishSeat } from './room-state-store.ts'

/**
 * The client of shared rooms, which most windows never need: it loads with the first seat, and behind the first picture
 * of the campaign that the device has.
 */
export const loadRoomClient = () => import('./client/room-client.ts').catch(refuseUnloaded)

/** With the client: whoever has just joined may be without a connection by the first purchase. */
export async function loadRoomTools() {
  const [tools] = await Promise.all([import('./client/room-tools.ts').catch(refuseUnloaded), loadRoomClient()])
  return tools
}

/** What carries the files of maps. */
export const loadMapTransfer = () => import('./client/map-transfer.ts').catch(refuseUnloaded)

/** What people at the table hear of a map beside the campaign. */
export const loadMapNews = () => import('./client/map-news.ts').catch(refuseUnloaded)

const refuseUnloaded = () => refuse('The shared room could not be loaded. Check your connection and try again.')

export type RoomTools = Awaited<ReturnType<typeof loadRoomTools>>

/** Whether the campaign is played in a room, where another window of this device may have taken it just now. */
export function isInRoom(): boolean {
  if (!getRoomState().joined) void resumeRoomOnLoad()
  return getRoomState().joined
}

/** Notes where this window goes on once the account that plays in it is signed in again. */
export function awaitPlayer(): void {
  const { role, userId, code } = readRoomSeat() ?? {}
  if (role === 'player' && userId) keepValue(awaitedKey, JSON.stringify([userId, code]), 'sessionStorage')
}

/** An account's seat isn't for whoever has this window after it: there it waits until that account is back. */
export async function leaveForeignSeat(): Promise<void> {
  const seat = readRoomSeat()
  if (!seat || isOwnSeat(seat)) return
  awaitPlayer()
  if (getRoomState().joined) await (await loadRoomTools()).disconnectRoom()
  else forgetRoomSeat()
}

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
    void client.shareMaps()
  } catch (error) {
    markAttention(error)
  }
}
