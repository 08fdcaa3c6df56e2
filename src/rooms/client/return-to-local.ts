import { clearRoomImageCaches, storeRoomImages } from '#storage/device/room/room-images.ts'
import { forgetRoomSeat, readRoomSeat, roomSeatKey } from '#storage/device/room/room-seat.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { writeDeviceTable } from '#storage/ops/whole-campaign.ts'
import { isGuestSession } from '#storage/state/guest-session.ts'
import { clearHistory } from '../history/held-history.ts'
import { publishNoRoom } from '../room-state-store.ts'
import { stopRoomPolling } from './poll-loop.ts'

/** Takes this device out of the room; a player's copy of the campaign goes with the seat. */
export async function resetToLocal(wipe: boolean): Promise<void> {
  if (wipe) {
    await writeDeviceTable(emptyRoomTable())
    setSeat({ ...defaultSeat, role: 'player', openedAt: Date.now() })
  }
  const seat = readRoomSeat()
  // A guest's device has none of the room's pictures.
  if (seat && !isGuestSession()) void storeRoomImages({ campaignKey: roomSeatKey(), code: seat.code }, new Map(), [])
  forgetRoomSeat()
  clearHistory()
  clearRoomImageCaches()
  stopRoomPolling()
  publishNoRoom()
}

/** A room's campaign without anything in it. */
export function emptyRoomTable() {
  return {
    purses: [],
    holdings: [],
    shops: [],
    stock: [],
    ledger: [],
    listings: [],
    loans: [],
    sheets: [],
    notes: [],
  }
}
