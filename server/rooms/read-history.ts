import type { Kysely } from 'kysely'
import type { HistoryPage } from '#contract/rooms/history-pages.ts'
import type { AnsweredPage, HistoryAnswer } from '#contract/rooms/room-answers.ts'
import type { RoomInput } from '#contract/rooms/room-inputs.ts'
import { hashText } from '#model/base/canonical-hash.ts'
import { deepFreeze } from '#model/base/frozen.ts'
import { findById } from '#model/base/index-of-id.ts'
import { must } from '#model/base/refusal.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import type { Schema } from '../database/schema.ts'
import { briefly } from '../thread-time.ts'
import { admitSeat, roomOf } from './admit-seat.ts'
import { earlierPages } from './recent-view.ts'
import type { Seat } from './room.ts'
import { archiveReader, viewOf } from './seat-view.ts'
import type { RoomService } from './room-service.ts'
import { readSnapshot } from './store/ended-sessions.ts'
import { fillAnswer, withImagesInText } from './store/room-images.ts'
import type { StoredRoom } from './store/stored-room.ts'

type Input = RoomInput<'history'>

/** So much text that the device lacks goes into one answer. */
const mostAtOnce = 2_000_000
/** So many milliseconds may pass before another session joins an answer: others at the table wait for this one. */
const longAtOnce = 25

/**
 * What a seat's view left out for being old. A cursor or an ended session that isn't this seat's to read is as good as
 * one that never was.
 */
export async function readHistory(service: RoomService, input: Input): Promise<HistoryAnswer> {
  const { room, seat } = await roomOf(service, await admitSeat(service, input))
  if ('report' in input) return readReports(service, { room, seat, ids: [input.report, ...(input.next ?? [])] })
  return briefly(() => {
    const view = viewOf(room, seat)
    return readPages(input.list === 'ledger' ? earlierPages(view.ledger) : earlierPages(view.notes), input)
  })
}

function readPages(
  pages: readonly HistoryPage[],
  { before, held, bulk }: Extract<Input, { before: string }>,
): HistoryAnswer {
  const holds = new Set(held)
  const answered: AnsweredPage[] = []
  let length = 0
  for (const page of pages.slice(0, pages.findIndex(({ cursor }) => cursor === before) + 1).toReversed()) {
    const { items, ...rest } = page
    // Pages that the device holds cost nothing: they come along, and connect it with them again.
    if (holds.has(page.hash)) answered.push(rest)
    else if (answered.length === 0 || (bulk && length < mostAtOnce)) {
      answered.push(page)
      length += JSON.stringify(items).length
    } else break
  }
  return answered.length > 0 ? { pages: answered } : { missing: true }
}

/** The first session, and of the others as many as make little difference. */
async function readReports(
  { db }: RoomService,
  { room, seat, ids }: { room: StoredRoom; seat: Seat; ids: readonly string[] },
): Promise<HistoryAnswer> {
  const shown = viewOf(room, seat).journal.reports ?? []
  const stored = room.table.journal.reports ?? []
  const [first, ...others] = ids.map((id) => findById(shown, id) && findById(stored, id))
  if (!first) return { missing: true }
  return fillAnswer(room.code, async (most) => {
    const begun = performance.now()
    const read = async (report: CampaignReport) => {
      const value = await readSession(db, { room, seat, report })
      return { ...value, snapshot: await withImagesInText(db, room.code, value.snapshot, most) }
    }
    const value = await read(first)
    const next: CampaignReport[] = []
    let { length } = value.snapshot
    for (const report of others) {
      if (length > mostAtOnce || performance.now() - begun > longAtOnce) break
      if (!report || report.awaited) continue
      // Asked for by itself, it tells what is wrong with it.
      const another = await read(report).catch(() => undefined)
      if (!another) break
      next.push(another)
      length += another.snapshot.length
    }
    return { report: first.id, hash: hashText(value.snapshot), value, ...(next.length > 0 && { next }) }
  })
}

/** An ended session with its text, as a seat may read it. */
export async function readSession(
  db: Kysely<Schema>,
  { room, seat, report }: { room: StoredRoom; seat: Seat; report: CampaignReport },
): Promise<CampaignReport> {
  must(
    !report.awaited,
    'This session is still on its way to the room. It is sent while the campaign is open on the device that put it online.',
  )
  const snapshot = await readSnapshot(db, room.code, report)
  return { ...archiveReader(room, seat)(deepFreeze({ ...report, snapshot })) }
}
