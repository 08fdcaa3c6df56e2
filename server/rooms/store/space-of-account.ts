import { type Kysely, sql } from 'kysely'
import { must } from '#model/base/refusal.ts'
import { assertDiskSpace } from '../../database/disk-space.ts'
import type { Schema } from '../../database/schema.ts'

/**
 * What an account keeps in all its campaigns and their backups: as much as two have with more maps than anybody draws, and
 * years of evenings beside that. They share it, or a campaign could become too large to be backed up, and so to be deleted.
 */
const mostBytes = 9_000_000_000

export const accountIsFull =
  'Your campaigns and cloud backups fill the space that your account has for them. Delete one in My account that you no longer need (a deleted campaign leaves a backup: delete that, too), then try again; nothing was changed.'

/** Whose the files of the maps in an account's backups are. No room's code looks like this. */
export function mediaOwner(userId: string): string {
  return `account:${userId}`
}

/** Files of maps that no backup names go after a day. */
async function bytesOfCopies(db: Kysely<Schema>, userId: string): Promise<number> {
  const held = await sql<{ total: number | string }>`select
    coalesce((select sum("bytes") from "accountCopy" where "userId" = ${userId}), 0)
    + coalesce((select sum("bytes") from "mapAsset" where "code" = ${mediaOwner(userId)} and "keptUntil" = 0), 0)
    as "total"`.execute(db)
  return Number(held.rows[0]?.total)
}

/** What a room takes on the disk, but for what is small beside it. */
const openBytes = sql<number | string>`"room"."bytes"
  + coalesce((select sum("bytes") from "mapAsset" where "code" = "room"."code"), 0)
  + coalesce((select sum(octet_length("text")) from "roomImage" where "code" = "room"."code"), 0)
  + coalesce((select sum(octet_length("text")) from "longText" where "code" = "room"."code"), 0)
  + coalesce((select sum(octet_length("packed")) from "endedSession" where "code" = "room"."code"), 0)`

/** Nothing is added to a closed one: it was looked through once, when it closed. */
const bytesOfRoom = sql<number | string>`case when "room"."closed" = 1 then "room"."closedBytes" else ${openBytes} end`

export async function bytesOnDisk(db: Kysely<Schema>, code: string): Promise<number> {
  const room = db.selectFrom('room').select(openBytes.as('bytes')).where('code', '=', code)
  return Number((await room.executeTakeFirst())?.bytes ?? 0)
}

/** The campaigns that an account runs, or ran until it closed them, and whether it has space for more. */
export async function roomsOfAccount(db: Kysely<Schema>, userId: string) {
  const rooms = await db
    .selectFrom('seat')
    .innerJoin('room', 'room.code', 'seat.code')
    .select(['room.code', 'room.closed', bytesOfRoom.as('bytes')])
    .where('seat.userId', '=', userId)
    .where('seat.role', '=', 'dm')
    .where('room.bytes', '>', 0)
    .where('room.testSetup', '=', '')
    .execute()
  const total = rooms.reduce((sum, { bytes }) => sum + Number(bytes), await bytesOfCopies(db, userId))
  return { rooms, hasSpace: (more = 0) => total + more <= mostBytes }
}

/** Refuses something large for a room whose DM has no space left for it, or while the server itself has none. */
export async function assertSpaceInAccount(db: Kysely<Schema>, code: string, more: number): Promise<void> {
  await assertDiskSpace(db)
  const dm = db.selectFrom('seat').select('userId').where('code', '=', code).where('role', '=', 'dm')
  const { userId } = (await dm.executeTakeFirst()) ?? {}
  if (userId) must((await roomsOfAccount(db, userId)).hasSpace(more), accountIsFull)
}
