import { type Kysely, sql, type Transaction } from 'kysely'
import type { Schema } from '../database/schema.ts'
import type { Room, Seat } from './room.ts'

/** The DM reads of the last ones who left. */
const mostLeft = 50

/** So many kept something private to themselves, and may come back for it. */
const mostWriters = 200

/**
 * The room without seats that were left long ago and that nothing needs: somebody who joins and leaves all the time would
 * leave thousands, and whatever happens in the room goes through them.
 */
export async function withoutIdleSeats(transaction: Transaction<Schema>, room: Room): Promise<Room> {
  const left = room.seats.filter(({ role, status }) => role === 'player' && status !== 'seated')
  if (left.length <= mostLeft) return room
  const { notes, journal } = room.table
  // Who sat in an ended session may still read it, and whom the DM sent away stays away.
  const readers = new Set(journal.reports?.flatMap(({ seatIds = [] }) => seatIds))
  // What somebody wrote for few opens only to their seat. The first ones stay: whoever makes thousands comes after them.
  const talk = [...notes, ...(journal.lastTalk?.notes ?? [])].filter(({ to }) => to !== 'party')
  const opened = new Set([
    ...(journal.entries ?? []).map(({ seatId }) => seatId),
    ...talk.flatMap(({ seatId, recipientSeatId }) => [seatId, recipientSeatId]),
  ])
  const writers = left.filter(({ id }) => opened.has(id)).slice(0, mostWriters)
  const isSentAway = ({ status, userId, invited }: Seat) =>
    invited === 1 || (userId !== null && (status === 'kicked' || status === 'banned'))
  const unneeded = left
    .slice(0, -mostLeft)
    .filter((seat) => !readers.has(seat.id) && !writers.includes(seat) && !isSentAway(seat))
  if (unneeded.length === 0) return room
  const unsent = await transaction
    .selectFrom('unsentTurn')
    .select('seatId')
    .distinct()
    .where(
      'seatId',
      'in',
      unneeded.map(({ id }) => id),
    )
    .execute()
  const idle = unneeded.filter(({ id, userId }) => userId === null || !unsent.some(({ seatId }) => seatId === id))
  const ids = idle.map(({ id }) => id)
  if (ids.length === 0) return room
  await transaction.updateTable('seat').set({ status: 'forgotten' }).where('id', 'in', ids).execute()
  return { ...room, seats: room.seats.filter((seat) => !idle.includes(seat)) }
}

type SeatTable = { [Table in keyof Schema]: 'seatId' extends keyof Schema[Table] ? Table : never }[keyof Schema]

/** Of these a seat may have so many rows that they go little by little. */
type Receipts = 'commandReceipt' | 'batchReceipt'

/** Whether its few rows in another table go with a seat, or stay with the room. The type check asks here for every new table. */
const goesWithSeat: Record<Exclude<SeatTable, Receipts>, boolean> = {
  seatDraft: true,
  unsentTurn: true,
  readMarks: true,
  characterRoll: false,
  mapPing: false,
}

/** Deletes a little of what such a seat leaves behind, and at last the seat. */
export async function deleteForgottenSeat(db: Kysely<Schema>): Promise<boolean> {
  const seat = await db
    .selectFrom('seat')
    .select(['id', 'code'])
    .where('status', '=', 'forgotten')
    .limit(1)
    .executeTakeFirst()
  if (!seat) return false
  const { id: seatId, code } = seat
  const most = 1000
  const commands = await db
    .selectFrom('commandReceipt')
    .select('commandId')
    .where('seatId', '=', seatId)
    .limit(most)
    .execute()
  const batches = await db
    .selectFrom('batchReceipt')
    .select('batchId')
    .where('seatId', '=', seatId)
    .limit(most)
    .execute()
  const [commandIds, batchIds] = [commands.map(({ commandId }) => commandId), batches.map(({ batchId }) => batchId)]
  if (commandIds.length > 0)
    await db.deleteFrom('commandReceipt').where('code', '=', code).where('commandId', 'in', commandIds).execute()
  if (batchIds.length > 0)
    await db.deleteFrom('batchReceipt').where('seatId', '=', seatId).where('batchId', 'in', batchIds).execute()
  if (commandIds.length + batchIds.length > 0) return true
  for (const [table, isGoing] of Object.entries(goesWithSeat))
    if (isGoing) await sql`delete from ${sql.table(table)} where "seatId" = ${seatId}`.execute(db)
  await db.deleteFrom('seat').where('id', '=', seatId).execute()
  return true
}
