import type { CampaignTable } from '#model/records/campaign-table.ts'
import { playerView } from '#model/view/player-view.ts'
import { previewProjection } from '#model/view/preview-projection.ts'
import { readRoomSeat } from '../device/room/room-seat.ts'
import { getPreviewSeat, localActor, readStoredSeat } from '../device/seat.ts'
import { roomLink } from '../state/room-link.ts'

/** The campaign as far as whoever sits here may know it. */
export function tableForSeat(table: CampaignTable): CampaignTable {
  const preview = getPreviewSeat()
  if (preview) return previewProjection(table, preview)
  const seat = readStoredSeat()
  if (seat.role === 'dm') return table
  const { joined } = roomLink()
  const actor = localActor(seat)
  // A room knows its seats by their ids: an ended session tells who sat in it.
  const id = (joined && readRoomSeat()?.seatId) || actor.id
  return playerView(table, { ...actor, id }, { directory: true, tabletopProjected: joined })
}
