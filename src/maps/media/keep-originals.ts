import { Refusal } from '#model/base/refusal.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { getWholeTable } from '#ledger/snapshot.ts'
import { loadMapAsset } from '#rooms/map-assets.ts'
import { getRoomState } from '#rooms/room-state-store.ts'
import { readStoredSeat } from '#storage/device/seat.ts'
import { keptMapAssets } from '#storage/map-assets/kept-map-assets.ts'

let isFetching = false

/** What the room lacks, too. */
const lost = new Set<string>()

/** On the road, each map would cost megabytes that nobody asked for. Not every browser can tell. */
function isLineDear(): boolean {
  const { connection } = navigator as { connection?: { type?: string; saveData?: boolean } }
  return connection?.type === 'cellular' || connection?.saveData === true
}

/**
 * Fetches the files of maps that another device of the DM brought into the room. Without a line, and once that device has
 * closed the room, there is nowhere to get them.
 */
export async function keepOriginals(): Promise<void> {
  const { joined, code } = getRoomState()
  if (isFetching || !joined || readStoredSeat().role !== 'dm') return
  isFetching = true
  try {
    const kept = await keptMapAssets()
    for (const { id, tabletop } of readWorld(getWholeTable()?.journal.world).maps) {
      const media = tabletop?.media
      if (!media || kept.has(media.id) || lost.has(media.id)) continue
      // Whoever leaves the house takes the phone along.
      if (isLineDear()) return
      await loadMapAsset(id, media).catch((error: unknown) => {
        // After the room was left, it would lack all of them.
        if (!(error instanceof Refusal) || getRoomState().code !== code) throw error
        lost.add(media.id)
      })
    }
  } catch {
    // The next quiet moment goes on with it.
  } finally {
    isFetching = false
  }
}
