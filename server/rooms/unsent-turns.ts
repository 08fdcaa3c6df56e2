import { randomUUID } from 'node:crypto'
import { type Kysely, sql, type Transaction } from 'kysely'
import { isRecord } from '#model/base/is-record.ts'
import { firstThatFit } from '../database/growth.ts'
import type { Schema } from '../database/schema.ts'
import type { Seat } from './room.ts'

/*
 * Commands that were taken off seats, or the game would have waited for them. The devices keep them and may send them
 * later: whoever settled them with the DM as well would be given everything twice, so what was done since is left out.
 */

/** What a seat may do in one turn: a hundred actions, some with a picture. */
export const longestTurn = 8_000_000

/** Only what was made to bring a server down is longer. It is never read. */
export const readableTurn = 4 * longestTurn

/** A seat keeps its newest ones, and an account those of all seats that it had in the room. */
const mostKept = 2 * longestTurn

export const bytesOfCommands = sql<number>`octet_length("commands")`

export const idOf = (command: unknown) => (isRecord(command) && typeof command['id'] === 'string' ? command['id'] : '')

export async function keepAside(
  transaction: Transaction<Schema>,
  { id: seatId, code, userId }: Pick<Seat, 'id' | 'code' | 'userId'>,
  commands: readonly unknown[],
  takenAt = Date.now(),
): Promise<void> {
  const id = randomUUID()
  const turn = { id, seatId, takenAt, commands: JSON.stringify(commands) }
  await transaction.insertInto('unsentTurn').values(turn).execute()
  await nameCommands(transaction, id, commands)
  const kept = await transaction
    .selectFrom('unsentTurn')
    .innerJoin('seat', 'seat.id', 'unsentTurn.seatId')
    .select(['unsentTurn.id', bytesOfCommands.as('bytes')])
    .where((is) => is.and(userId === null ? { 'seat.id': seatId } : { 'seat.code': code, 'seat.userId': userId }))
    .orderBy('unsentTurn.takenAt', 'desc')
    .orderBy('unsentTurn.id')
    .execute()
  for (const older of kept.slice(firstThatFit(kept, mostKept).length))
    await transaction.deleteFrom('unsentTurn').where('id', '=', older.id).execute()
}

/** So that nobody has to read them to know whether they were done since. */
async function nameCommands(db: Kysely<Schema>, turnId: string, commands: readonly unknown[]): Promise<void> {
  const names = Array.from(new Set(commands.map(idOf)), (commandId) => ({ turnId, commandId }))
  const insert = db.insertInto('unsentCommand').values(names)
  await insert.onConflict((conflict) => conflict.doNothing()).execute()
}

/** Names the commands of a turn that was taken back before they had names. */
export async function nameUnsentTurn(db: Kysely<Schema>): Promise<boolean> {
  const unnamed = db
    .selectFrom('unsentTurn')
    .where((is) =>
      is.not(is.exists(is.selectFrom('unsentCommand').select('turnId').whereRef('turnId', '=', 'unsentTurn.id'))),
    )
  const found = await unnamed
    .select([
      'id',
      sql<string>`case when ${bytesOfCommands} > ${readableTurn} then '[0]' else "commands" end`.as('text'),
    ])
    .limit(1)
    .executeTakeFirst()
  if (found) await nameCommands(db, found.id, JSON.parse(found.text) as unknown[])
  return found !== undefined
}

type OfSeats = { 'seat.id'?: string; 'seat.userId'?: string; 'seat.code'?: string }

/** The turns of which something is still undone, the oldest first. */
function undoneTurns(db: Kysely<Schema>, seats: OfSeats) {
  return db
    .selectFrom('unsentTurn')
    .innerJoin('seat', 'seat.id', 'unsentTurn.seatId')
    .where((is) => is.and(seats))
    .where(
      // Of one that has no names yet, nobody knows.
      sql<boolean>`(not exists (select 1 from "unsentCommand" where "turnId" = "unsentTurn"."id") or exists (
        select 1 from "unsentCommand" where "turnId" = "unsentTurn"."id" and not exists (
          select 1 from "commandReceipt" as "done"
          where "done"."code" = "seat"."code" and "done"."commandId" = "unsentCommand"."commandId")))`,
    )
    .where(bytesOfCommands, '<=', readableTurn)
}

/** The rooms in which an account's seats have such turns. */
export async function roomsWithUnsentTurns(db: Kysely<Schema>, userId: string): Promise<ReadonlySet<string>> {
  const rooms = await undoneTurns(db, { 'seat.userId': userId }).select('seat.code').distinct().execute()
  return new Set(rooms.map(({ code }) => code))
}

export interface UnsentTurn {
  seatId: string
  takenAt: number
  commands: readonly unknown[]
}

/** Some of them after that one, and the last of these if there are more. */
export async function readUnsentTurns(
  db: Kysely<Schema>,
  seats: OfSeats,
  after?: string,
): Promise<{ turns: UnsentTurn[]; next?: string }> {
  const undone = await undoneTurns(db, seats)
    .select(['unsentTurn.id', bytesOfCommands.as('bytes')])
    .orderBy('unsentTurn.takenAt')
    .orderBy('unsentTurn.id')
    .execute()
  const left = undone.slice(undone.findIndex(({ id }) => id === after) + 1)
  const page = firstThatFit(left, longestTurn)
  const turns: UnsentTurn[] = []
  for (const { id } of page) {
    const turn = db
      .selectFrom('unsentTurn')
      .innerJoin('seat', 'seat.id', 'unsentTurn.seatId')
      .where('unsentTurn.id', '=', id)
    const { code, commands, ...taken } = await turn
      .select(['seat.code', 'unsentTurn.seatId', 'unsentTurn.takenAt', 'unsentTurn.commands'])
      .executeTakeFirstOrThrow()
    turns.push({ ...taken, commands: await withoutDone(db, code, JSON.parse(commands) as unknown[]) })
  }
  return { turns, ...(page.length < left.length && { next: page.at(-1)?.id }) }
}

async function withoutDone(db: Kysely<Schema>, code: string, commands: readonly unknown[]) {
  const receipts = await db
    .selectFrom('commandReceipt')
    .select('commandId')
    .where('code', '=', code)
    .where('commandId', 'in', commands.map(idOf))
    .execute()
  const done = new Set(receipts.map(({ commandId }) => commandId))
  return commands.filter((command) => !done.has(idOf(command)))
}
