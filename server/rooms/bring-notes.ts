import type { Transaction } from 'kysely'
import { deepFreeze } from '#model/base/frozen.ts'
import type { JournalEntry } from '#model/records/journal/journal-entry.ts'
import type { Schema } from '../database/schema.ts'
import type { Room, Seat } from './room.ts'

/**
 * A room that is made anew has its campaign from the DM, who never gets what players write for themselves alone. So an
 * account that takes a seat brings along what it wrote as the same character in closed rooms. A guest can't: whoever uses
 * the same device next may give the same name.
 */
export async function withOwnNotes(
  transaction: Transaction<Schema>,
  room: Room,
  { id: seatId, userId, purseId }: Seat,
): Promise<Room> {
  if (userId === null || room.testSetup || room.seats.some(({ id }) => id === seatId)) return room
  const earlier = await transaction
    .selectFrom('seat')
    .innerJoin('room', 'room.code', 'seat.code')
    .select(['seat.id', 'seat.code'])
    .where('seat.userId', '=', userId)
    .where('seat.purseId', '=', purseId)
    .where('room.closed', '=', 1)
    .where('room.testSetup', '=', '')
    .execute()
  const { journal } = room.table
  const entries = new Map(journal.entries?.map((entry) => [entry.id, entry]))
  const { size } = entries
  for (const { id, code } of earlier) {
    const rows = await transaction
      .selectFrom('campaignRecord')
      .select('body')
      .where('code', '=', code)
      .where('store', '=', 'journal.entries.')
      .where('body', 'like', `%"seatId":"${id}"%`)
      .execute()
    const notes = rows.map(({ body }) => JSON.parse(body) as JournalEntry)
    for (const note of notes) if (!entries.has(note.id)) entries.set(note.id, { ...note, seatId })
  }
  if (entries.size === size) return room
  const inOrder = [...entries.values()].toSorted((one, other) => one.at - other.at)
  return { ...room, table: deepFreeze({ ...room.table, journal: { ...journal, entries: inOrder } }) }
}
