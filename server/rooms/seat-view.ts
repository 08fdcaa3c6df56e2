import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import { fieldsKnown } from '#model/records/later-field.ts'
import { archiveReaderOf, archiveReadingOf, forEarlierPages, playerView } from '../campaign-work.ts'
import { recentView } from './recent-view.ts'
import type { Room, Seat } from './room.ts'
import { actorOf } from './seats.ts'

const viewOptions = { directory: true }

/** The campaign as a seat may know it. */
export function viewOf(room: Room, seat: Seat): CampaignTable {
  return playerView(room.table, actorOf(room, seat), viewOptions)
}

/** The same as answers have it: without what lies longer back, and without what the page that asks doesn't know yet. */
export function recentViewOf(room: Room, seat: Seat, page: { fieldsKnown?: number | undefined } = { fieldsKnown }) {
  const reading = archiveReadingOf(room.table, actorOf(room, seat), viewOptions)
  const recent = recentView(seat.id, viewOf(room, seat), reading)
  return page.fieldsKnown === fieldsKnown ? recent : { ...recent, table: forEarlierPages(recent.table) }
}

/** Gives an ended session, whose text was kept elsewhere, as a seat may read it. */
export function archiveReader(room: Room, seat: Seat): (report: CampaignReport) => CampaignReport {
  return archiveReaderOf(room.table, actorOf(room, seat), viewOptions)
}
