import type { Kysely, Selectable } from 'kysely'
import type { AccountReport } from '#contract/accounts/reports-operations.ts'
import { sharedCampaignLabel } from '#contract/rooms/shared-campaign-label.ts'
import { findById } from '#model/base/index-of-id.ts'
import { refuse } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import type { Schema } from '../../database/schema.ts'
import { readSession } from '../../rooms/read-history.ts'
import type { Seat } from '../../rooms/room.ts'
import type { RoomService } from '../../rooms/room-service.ts'
import { readSessionNames } from '../../rooms/store/ended-sessions.ts'
import { fillAnswer, withImages } from '../../rooms/store/room-images.ts'
import type { StoredRoom } from '../../rooms/store/stored-room.ts'

/*
 * The ended sessions that somebody was there for. They stay readable from a seat that was left, taken away or ended with
 * its room; a ban from the campaign takes them all.
 */

type OwnSeat = Pick<Selectable<Schema['seat']>, 'id' | 'code' | 'since'> & { campaignName: string; revision: number }

/** Every seat that an account has or had, the latest first; in one room, or in all. */
async function ownSeats(db: Kysely<Schema>, userId: string, code?: string): Promise<OwnSeat[]> {
  const seats = await db
    .selectFrom('seat')
    .innerJoin('room', 'room.code', 'seat.code')
    .select(['seat.id', 'seat.code', 'seat.since', 'seat.status', 'room.campaignName', 'room.revision'])
    .where('seat.userId', '=', userId)
    .$if(code !== undefined, (own) => own.where('seat.code', '=', code ?? ''))
    .orderBy('seat.since', 'desc')
    .execute()
  const banned = new Set(seats.filter(({ status }) => status === 'banned').map((seat) => seat.code))
  return seats.filter((seat) => !banned.has(seat.code))
}

const isFor = ({ seatIds = [] }: Pick<CampaignReport, 'seatIds'>, seat: Pick<Seat, 'id'>) => seatIds.includes(seat.id)

const named = (
  { id, name, at }: Pick<CampaignReport, 'id' | 'name' | 'at'>,
  { code, campaignName }: OwnSeat,
): AccountReport => ({
  id,
  name,
  at,
  code,
  campaign: campaignName || sharedCampaignLabel(code),
})

/** Few accounts have as many: those of further campaigns come with the next page. */
const pageLength = 2000

/**
 * All of them without their contents, newest first, and after which campaign the next page begins. One that came along to
 * another room is told once, by the room in which it was played.
 */
export async function listRecords(
  db: Kysely<Schema>,
  userId: string,
  after = '',
): Promise<{ reports: AccountReport[]; next?: string }> {
  const rooms = Map.groupBy(await ownSeats(db, userId), ({ code }) => code)
  const codes = [...rooms.keys()].toSorted().filter((code) => code > after)
  const found = new Map<string, { since: number; report: AccountReport }>()
  let next: string | undefined
  let read = 0
  for (const code of codes) {
    const seats = rooms.get(code) ?? []
    const sessions = await readSessionNames(db, code)
    // Also what is told already takes its time to read.
    read += sessions.length
    for (const report of sessions) {
      const seat = seats.find((own) => isFor(report, own))
      if (!seat || seat.since >= (found.get(report.id)?.since ?? Infinity)) continue
      found.set(report.id, { since: seat.since, report: { ...named(report, seat), deferred: true } })
    }
    if (read < pageLength || code === codes.at(-1)) continue
    next = code
    break
  }
  return {
    reports: Array.from(found.values(), ({ report }) => report).toSorted(
      (a, b) => b.at - a.at || (a.id < b.id ? -1 : 1),
    ),
    ...(next !== undefined && { next }),
  }
}

/** One of them as the account's seat may read it. */
export async function readRecord(
  service: RoomService,
  userId: string,
  record: { code: string; id: string },
): Promise<AccountReport> {
  const { room, seat, own, report } = await findRecord(service, userId, record)
  return fillAnswer(userId, async (most) => {
    const { snapshot, error } = await readSession(service.db, { room, seat, report })
    if (error !== undefined) return { ...named(report, own), error }
    const read = JSON.parse(snapshot) as CampaignTable
    return { ...named(report, own), snapshot: await withImages(service.db, room.code, read, most) }
  })
}

export interface FoundRecord {
  room: StoredRoom
  /** Through which the account reads it. */
  seat: Seat
  own: OwnSeat
  report: CampaignReport
}

/**
 * Finds an ended session that an account may read. Any other is as good as one that never was. The DM has all of the
 * campaign, also those that ended on a device before there was a room.
 */
export async function findRecord(
  { db, rooms }: RoomService,
  userId: string,
  { code, id }: { code: string; id: string },
): Promise<FoundRecord> {
  const seats = await ownSeats(db, userId, code)
  const [last] = seats
  const room = last && (await rooms.read(code, last.revision))
  const report = room && findById(room.table.journal.reports ?? [], id)
  const own = report && seats.find((each) => isFor(report, each) || findById(room.seats, each.id)?.role === 'dm')
  const seat = own && findById(room.seats, own.id)
  return seat ? { room, seat, own, report } : refuse('This session is not in your records. Refresh the list.')
}
