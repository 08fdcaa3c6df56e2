import type { CampaignTable } from '#model/records/campaign-table.ts'
import { playerView } from '#model/view/player-view.ts'
import { previewProjection } from '#model/view/preview-projection.ts'
import { getPreviewSeat, localActor, readStoredSeat, setPreviewShops } from '../device/seat.ts'
import { roomLink } from '../state/room-link.ts'

/** The campaign as far as whoever sits here may know it. */
export function tableForSeat(table: CampaignTable): CampaignTable {
  const preview = getPreviewSeat()
  if (preview) {
    const seen = previewProjection(table, preview)
    setPreviewShops(seen.shops.map(({ id }) => id))
    return seen
  }
  const seat = readStoredSeat()
  if (seat.role === 'dm') return table
  const { joined, seatId } = roomLink()
  const actor = localActor(seat)
  // A room tells by its own seats who sat in an ended session.
  const viewer = joined && seatId ? { ...actor, id: seatId } : actor
  return playerView(table, viewer, { directory: true, tabletopProjected: joined })
}
