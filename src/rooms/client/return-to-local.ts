import type { MapRecord } from '#model/records/world/map-record.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { takeHomeEncounters } from '#storage/db/encounter-records.ts'
import { forgetHeldEncounters } from '#storage/db/held-encounters.ts'
import { noteLeaving, noteUnsentChange } from '#storage/db/room-copy.ts'
import { forgetDone } from '#storage/device/room/done-at.ts'
import { clearRoomImageCaches, storeRoomImages } from '#storage/device/room/room-images.ts'
import { forgetRoomSeat, readRoomSeat, type RoomSeat, roomSeatKey } from '#storage/device/room/room-seat.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { keptMapAssets } from '#storage/map-assets/kept-map-assets.ts'
import { writeDeviceTable } from '#storage/ops/whole-campaign.ts'
import { isGuestSession } from '#storage/state/guest-session.ts'
import { clearHistory } from '../history/held-history.ts'
import { publishNoRoom } from '../room-state-store.ts'
import { encountersHere } from './room-encounters.ts'
import { ownEncountersIn, takeDraftsHome } from './share-encounters.ts'
import { forgetServerOf } from './own-server.ts'
import { stopRoomPolling } from './poll-loop.ts'

/**
 * Takes this device out of the room; a player's copy of the campaign goes with the seat. The DM's has all that was done
 * there until `knownUntil`.
 */
export async function resetToLocal(wipe: boolean, knownUntil = 0): Promise<void> {
  if (wipe) {
    await writeDeviceTable(emptyRoomTable())
    setSeat({ ...defaultSeat, role: 'player', openedAt: Date.now() })
  }
  const seat = readRoomSeat()
  if (seat?.role === 'dm' && !wipe) {
    await takeEncountersHome(seat)
    await forgetLostViews().catch(() => undefined)
    await noteLeaving(knownUntil).catch(() => undefined)
  }
  // A guest's device has none of the room's pictures.
  if (seat && !isGuestSession()) void storeRoomImages({ campaignKey: roomSeatKey(), code: seat.code }, new Map(), [])
  if (seat) forgetServerOf(seat.code)
  forgetDone((seat?.pending ?? []).map(({ id }) => id))
  forgetRoomSeat()
  clearHistory()
  clearRoomImageCaches()
  stopRoomPolling()
  publishNoRoom()
}

/** The DM goes on with the encounters as well. Nothing may keep a device in a room that it has left already. */
async function takeEncountersHome({ code, revision }: RoomSeat): Promise<void> {
  try {
    const [{ encounters, isUnsent }, known] = await Promise.all([encountersHere(), ownEncountersIn(code)])
    if (isUnsent) await noteUnsentChange()
    await changeCampaign((table, transaction) =>
      takeHomeEncounters(table, transaction.objectStore('meta'), { revision, encounters, known }),
    )
    await takeDraftsHome(code)
    await forgetHeldEncounters()
  } catch {
    // What the device holds of them is in its copies all the same.
  }
}

/** What another device of the DM drew for players goes with the room: this one draws it anew. */
async function forgetLostViews(): Promise<void> {
  const kept = await keptMapAssets()
  const withViewsOfHere = (map: MapRecord): MapRecord => {
    const { frames = [] } = map.tabletop ?? {}
    const here = frames.filter(({ media }) => kept.has(media.id))
    return map.tabletop && here.length < frames.length ? { ...map, tabletop: { ...map.tabletop, frames: here } } : map
  }
  await changeCampaign((table) => {
    const { world } = table.journal
    if (!world) return table
    return { ...table, journal: { ...table.journal, world: { ...world, maps: world.maps.map(withViewsOfHere) } } }
  })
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
