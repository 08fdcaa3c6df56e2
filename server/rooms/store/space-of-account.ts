import { type Kysely, sql } from 'kysely'
import { must } from '#model/base/refusal.ts'
import { assertDiskSpace } from '../../database/disk-space.ts'
import type { Schema } from '../../database/schema.ts'

/**
 * What an account keeps in all its campaigns: as much as two have with more maps than anybody draws, and years of
 * evenings beside that. Its backups have 2 GB of their own.
 */
const mostBytes = 8_000_000_000

export const accountIsFull =
  'Your campaigns fill the space that your account has for them. Delete one in My account that you no longer need, then try again; nothing was changed.'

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

/** The campaigns that an account runs, or ran until it closed them. */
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
  const total = rooms.reduce((sum, { bytes }) => sum + Number(bytes), 0)
  return { rooms, hasSpace: (more = 0) => total + more <= mostBytes }
}

/** Refuses something large for a room whose DM has no space left for it, or while the server itself has none. */
export async function assertSpaceInAccount(db: Kysely<Schema>, code: string, more: number): Promise<void> {
  await assertDiskSpace(db)
  const dm = db.selectFrom('seat').select('userId').where('code', '=', code).where('role', '=', 'dm')
  const { userId } = (await dm.executeTakeFirst()) ?? {}
  if (userId) must((await roomsOfAccount(db, userId)).hasSpace(more), accountIsFull)
}
