import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import { archiveReaderOf, archiveReadingOf, playerView } from '../campaign-work.ts'
import { recentView } from './recent-view.ts'
import type { Room, Seat } from './room.ts'
import { actorOf } from './seats.ts'

const viewOptions = { directory: true }

/** The campaign as a seat may know it. */
export function viewOf(room: Room, seat: Seat): CampaignTable {
  return playerView(room.table, actorOf(room, seat), viewOptions)
}

/** The same as answers have it: without what lies longer back. */
export function recentViewOf(room: Room, seat: Seat) {
  return recentView(seat.id, viewOf(room, seat), archiveReadingOf(room.table, actorOf(room, seat), viewOptions))
}

/** Gives an ended session, whose text was kept elsewhere, as a seat may read it. */
export function archiveReader(room: Room, seat: Seat): (report: CampaignReport) => CampaignReport {
  return archiveReaderOf(room.table, actorOf(room, seat), viewOptions)
}
