import type { Kysely } from 'kysely'
import { findById } from '#model/base/index-of-id.ts'
import type { Schema } from '../database/schema.ts'
import { withoutPlayer } from './act-on-seat.ts'
import { setDraftAside } from './drafts.ts'
import { closedRoom } from './end-play.ts'
import type { Room } from './room.ts'
import { seated } from './seats.ts'
import { OpenRooms } from './store/open-rooms.ts'

/** Before an account is deleted: the rooms that it runs are closed, and the characters that it plays are free again. */
export async function leaveRooms(db: Kysely<Schema>, userId: string): Promise<void> {
  const seats = await db
    .selectFrom('seat')
    .innerJoin('room', 'room.code', 'seat.code')
    .select(['seat.id', 'seat.code'])
    .where('seat.userId', '=', userId)
    .where('seat.status', '=', 'seated')
    .where('room.closed', '=', 0)
    .execute()
  const rooms = new OpenRooms(db)
  for (const { id, code } of seats)
    await rooms.change(code, async (before, transaction) => {
      const seat = findById(seated(before), id)
      if (!seat || before.closed) return before
      let room: Room = before
      const leaving = seat.role === 'dm' ? seated(before) : [seat]
      for (const one of leaving) room = await setDraftAside(transaction, room, one)
      return seat.role === 'dm' ? closedRoom(room, seat) : withoutPlayer(room, seat, 'released')
    })
}
