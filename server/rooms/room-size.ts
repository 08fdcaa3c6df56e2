import type { RoomSize, SeatCredential } from '#contract/rooms/room-answers.ts'
import { filledShares } from '#model/rules/journal/player-share.ts'
import { briefly } from '../thread-time.ts'
import { admitSeat, roomOf } from './admit-seat.ts'
import type { RoomService } from './room-service.ts'
import { assertDm } from './seats.ts'
import { mostCampaignBytes } from './store/changed-campaign.ts'
import { bytesOf } from './store/record-body.ts'

/** What takes the room that a shared campaign has. The DM's device can't tell: it lacks what is private to players. */
export async function readRoomSize(service: RoomService, credential: SeatCredential): Promise<RoomSize> {
  const { room, seat } = await roomOf(service, await admitSeat(service, credential))
  assertDm(seat)
  return briefly(() => {
    const counted = [...room.stores].filter(([name]) => name !== 'journal.reports.')
    const stores = counted.map(([name, { records }]) => ({ name, bytes: bytesOf(records) }))
    return {
      bytes: room.bytes,
      limit: mostCampaignBytes,
      stores: stores.filter(({ bytes }) => bytes > 0),
      shares: filledShares(room.table),
    }
  })
}
