import { setImmediate } from 'node:timers/promises'
import { type ExpressionBuilder, type Kysely, sql } from 'kysely'
import type { CleaningStep } from '../../cleaning.ts'
import type { Schema } from '../../database/schema.ts'

/** The tables with rows of rooms, or of their seats. */
type RoomTable = {
  [Table in keyof Schema]: Extract<keyof Schema[Table], 'code' | 'seatId'> extends never ? never : Table
}[keyof Schema]

/** What tells that there was a room, or belongs to an account. */
type Staying = 'room' | 'membership' | 'accountCharacter' | 'restoredRoom'

/**
 * What a room leaves behind, by the column that tells the rows of a seat or a room apart. A text may be as large as a
 * campaign: one of them is enough for one step. The type check asks here for every new table.
 */
const leftovers: Record<Exclude<RoomTable, Staying>, { key: string; owner: 'code' | 'seatId'; most: number }> = {
  endedSession: { key: 'hash', owner: 'code', most: 1 },
  sessionMoney: { key: 'hash', owner: 'code', most: 10 },
  roomTotals: { key: 'code', owner: 'code', most: 1 },
  longText: { key: 'hash', owner: 'code', most: 1 },
  mapAssetPart: { key: 'assetId', owner: 'code', most: 1 },
  mapAsset: { key: 'id', owner: 'code', most: 1000 },
  mapPing: { key: 'id', owner: 'code', most: 1000 },
  roomImage: { key: 'fingerprint', owner: 'code', most: 1 },
  campaignRecord: { key: 'id', owner: 'code', most: 1000 },
  commandReceipt: { key: 'commandId', owner: 'code', most: 1000 },
  batchReceipt: { key: 'batchId', owner: 'seatId', most: 1000 },
  characterRoll: { key: 'seq', owner: 'code', most: 1000 },
  characterImport: { key: 'id', owner: 'code', most: 1000 },
  encounter: { key: 'id', owner: 'code', most: 10 },
  rollCount: { key: 'code', owner: 'code', most: 1 },
  seatDraft: { key: 'seatId', owner: 'code', most: 1000 },
  readMarks: { key: 'seatId', owner: 'code', most: 1000 },
  unsentTurn: { key: 'id', owner: 'seatId', most: 1000 },
  seat: { key: 'id', owner: 'code', most: 1000 },
}

function isUnlisted(is: ExpressionBuilder<Schema, 'room'>) {
  const listed = is.selectFrom('membership').select('userId').whereRef('membership.code', '=', 'room.code')
  return is.and([is('closed', '=', 1), is('bytes', '!=', 0), is.not(is.exists(listed))])
}

/** Whoever was there for an ended session goes on reading it in their account, wherever the room is listed. */
async function hasReaders(db: Kysely<Schema>, code: string): Promise<boolean> {
  const seats = db.selectFrom('seat').select('id').where('code', '=', code)
  for (const { id } of await seats.where('userId', 'is not', null).where('status', '!=', 'banned').execute()) {
    const theirs = await db
      .selectFrom('campaignRecord')
      .select('id')
      .where('code', '=', code)
      .where('store', '=', 'journal.reports.')
      .where('body', 'like', `%"${id}"%`)
      .limit(1)
      .executeTakeFirst()
    if (theirs) return true
    // Who was there may be megabytes of text: whoever waits for an answer has a turn in between.
    await setImmediate()
  }
  return false
}

/**
 * Deletes rooms that are closed, in nobody's library, and without an ended session that an account may read, one after
 * the other and each little by little. Its own row stays, since no code is ever given twice.
 */
export function deleteForgottenRooms(db: Kysely<Schema>): CleaningStep {
  let last = ''
  return async () => {
    const unlisted = db.selectFrom('room').select(['code', 'revision', 'testSetup']).where(isUnlisted)
    const room = await unlisted.where('code', '>', last).orderBy('code').limit(1).executeTakeFirst()
    if (room && (room.testSetup || !(await hasReaders(db, room.code)))) await deleteALittle(db, room)
    else last = room?.code ?? ''
    return room !== undefined
  }
}

async function deleteALittle(db: Kysely<Schema>, { code, revision }: { code: string; revision: number }) {
  await db.transaction().execute(async (transaction) => {
    const room = transaction.updateTable('room').where('code', '=', code)
    // Whoever opens it again at this moment is either faster, or finds no seat any more.
    const next = room
      .set({ revision: revision + 1 })
      .where('revision', '=', revision)
      .where(isUnlisted)
    if (!(await next.returning('code').executeTakeFirst())) return
    await transaction.updateTable('seat').set({ status: 'ended', userId: null }).where('code', '=', code).execute()
    if (await deleteSome(transaction, code)) return
    await room.set({ bytes: 0, campaignName: '', origin: '' }).execute()
  })
}

async function deleteSome(db: Kysely<Schema>, code: string): Promise<boolean> {
  for (const [table, { key, owner, most }] of Object.entries(leftovers)) {
    const isIts =
      owner === 'code' ? sql`"code" = ${code}` : sql`"seatId" in (select "id" from "seat" where "code" = ${code})`
    const some = sql`select ${sql.ref(key)} from ${sql.table(table)} where ${isIts} limit ${most}`
    const { numAffectedRows = 0n } =
      await sql`delete from ${sql.table(table)} where ${isIts} and ${sql.ref(key)} in (${some})`.execute(db)
    if (numAffectedRows > 0n) return true
  }
  return false
}
