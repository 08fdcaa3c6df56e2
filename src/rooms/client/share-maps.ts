import { readRoomSeat } from '#storage/device/room/room-seat.ts'

/*
 * Of a shared campaign, the DM's device and the room both have the files of all maps. What carries them loads when it is
 * needed.
 */

const isHost = () => readRoomSeat()?.role === 'dm'

/** Gives the room what went online with the campaign. What fails is tried again when the page opens next. */
export async function shareMaps(): Promise<void> {
  if (!isHost()) return
  try {
    const { sendMissingMapAssets } = await import('./map-transfer.ts')
    await sendMissingMapAssets()
  } catch {
    return
  }
}

/** Fetches what the DM has put into the room from another device. */
export async function keepMaps(): Promise<void> {
  if (!isHost()) return
  const { fetchMissingMapAssets } = await import('./map-transfer.ts')
  await fetchMissingMapAssets()
}
