import type { Kysely, Transaction } from 'kysely'
import type { Schema } from '../../database/schema.ts'
import type { Room } from '../room.ts'
import { changeOf, saveChange, saveTexts, unfinished } from './save-room.ts'

/** Nobody writes for so long at one. */
const writingTime = 60 * 60_000

/**
 * Makes a room of a whole campaign. Its pictures and ended sessions may be a hundred megabytes, and whoever writes to an
 * embedded database keeps all others from it: they are written bit by bit, while the room looks deleted to everybody.
 * `make` saves the rest of it, unless it finds that there shall be none.
 */
export async function makeRoom<T>(
  db: Kysely<Schema>,
  room: Room,
  make: (save: (transaction: Transaction<Schema>) => Promise<unknown>) => Promise<T>,
): Promise<T> {
  const change = changeOf(undefined, room)
  const { seats, drafts: _, table: __, ...row } = room
  const { code } = room
  const nothing = {
    revision: unfinished,
    closed: 1,
    bytes: 0,
    encounterActive: 0,
    hiddenEncounterId: '',
    campaignName: '',
    origin: '',
  } as const
  await db.transaction().execute(async (transaction) => {
    await transaction
      .insertInto('room')
      .values({ ...row, ...nothing })
      .execute()
    // It tells since when the room is written.
    const taken = seats.map((seat) => ({ ...seat, status: 'ended' as const, userId: null }))
    await transaction.insertInto('seat').values(taken).execute()
  })
  try {
    await saveTexts(db, code, change)
    return await make((transaction) => saveChange(transaction, undefined, room, change))
  } finally {
    await giveUp(db).where('code', '=', code).execute()
  }
}

/** Cleaning up then takes what is there of them for forgotten rooms. */
function giveUp(db: Kysely<Schema>) {
  return db.updateTable('room').set({ revision: 1, bytes: -1 }).where('revision', '=', unfinished)
}

/** Gives up rooms whose making was broken off. */
export async function giveUpUnfinishedRooms(db: Kysely<Schema>): Promise<boolean> {
  const late = db
    .selectFrom('seat')
    .select('code')
    .where('since', '<', Date.now() - writingTime)
  await giveUp(db).where('code', 'in', late).execute()
  return false
}
