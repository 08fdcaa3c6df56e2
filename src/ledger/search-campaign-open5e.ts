import { callServer, readServer } from '#contract/call-server.ts'
import type { Open5eQuery, Open5eResults } from '#contract/open-rules/open5e-search.ts'
import { sendWithin } from '#contract/send-in-time.ts'
import { readRoomSeat } from '#storage/device/room/room-seat.ts'

/** The server itself asks Open5e, and waits for half a minute. */
const send = sendWithin(40_000)

/** Searches the open rules. In a shared campaign the room is asked, which knows what its DM lets players look up. */
export async function searchCampaignOpen5e(query: Open5eQuery): Promise<Open5eResults> {
  const seat = readRoomSeat()
  if (!seat) return readServer('searchOpen5e', query, send)
  const { code, token } = seat
  return callServer('searchScopedOpen5e', { ...query, campaign: { code, token } }, send)
}
