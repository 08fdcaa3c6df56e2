import type { Kysely, Transaction } from 'kysely'
import { deepFreeze } from '#model/base/frozen.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Schema } from '../database/schema.ts'
import { withoutPlayer } from './act-on-seat.ts'
import { setDraftAside, withDraft } from './drafts.ts'
import { closedRoom } from './end-play.ts'
import type { Room, Seat } from './room.ts'
import { seated } from './seats.ts'
import { OpenRooms } from './store/open-rooms.ts'

/**
 * Before an account is deleted: the rooms that it runs are closed, the characters that it plays are free again, no seat
 * names it any longer, and what it wrote in journals for itself alone is gone.
 */
export async function leaveRooms(db: Kysely<Schema>, userId: string): Promise<void> {
  const seats = await db.selectFrom('seat').select(['id', 'code']).where('userId', '=', userId).execute()
  const ids = seats.map(({ id }) => id)
  const rooms = new OpenRooms(db)
  for (const code of new Set(seats.map((seat) => seat.code)))
    await rooms.change(code, async (before, transaction) => {
      const own = before.closed ? undefined : seated(before).find((seat) => seat.userId === userId)
      const room = own ? await withoutSeat(transaction, withDraft(before, own, []), own) : before
      const unnamed = room.seats.map((seat) => (seat.userId === userId ? { ...seat, userId: null } : seat))
      return { ...room, table: withoutPagesOf(room.table, ids), seats: unnamed }
    })
  if (ids.length > 0) await db.deleteFrom('unsentTurn').where('seatId', 'in', ids).execute()
}

async function withoutSeat(transaction: Transaction<Schema>, before: Room, seat: Seat): Promise<Room> {
  if (seat.role === 'player') return withoutPlayer(transaction, before, seat, 'released')
  let room = before
  for (const player of seated(before)) room = await setDraftAside(transaction, room, player)
  return closedRoom(room, seat)
}

/** Only private pages name a seat, once it is left. */
function withoutPagesOf(table: CampaignTable, seatIds: readonly string[]): CampaignTable {
  const { entries } = table.journal
  const left = entries?.filter(({ seatId }) => seatId === undefined || !seatIds.includes(seatId))
  return left?.length === entries?.length
    ? table
    : deepFreeze({ ...table, journal: { ...table.journal, entries: left } })
}
