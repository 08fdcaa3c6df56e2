import type { Kysely, Transaction } from 'kysely'
import { isRecord } from '#model/base/is-record.ts'
import { must } from '#model/base/refusal.ts'
import { assertSpace, firstThatFit, growth } from '../database/growth.ts'
import type { Schema } from '../database/schema.ts'
import type { SentCommand } from './receipts.ts'
import type { Room, Seat } from './room.ts'
import { seated } from './seats.ts'
import { bytesOfCommands, keepAside, longestTurn, readableTurn } from './unsent-turns.ts'

/** What a seat has done in its turn so far. The campaign gets it when the turn ends. */
export function draftOf({ drafts }: Room, { id }: Seat): readonly unknown[] {
  return drafts.get(id) ?? []
}

export function withDraft(room: Room, { id }: Seat, commands: readonly unknown[]): Room {
  return { ...room, drafts: new Map([...room.drafts, [id, Object.freeze(commands)]]) }
}

/** Refuses what makes a turn too large, or those that wait in the room together. */
export async function assertDraftFits(
  transaction: Transaction<Schema>,
  { code }: Room,
  { id }: Seat,
  commands: readonly unknown[],
): Promise<void> {
  const length = Buffer.byteLength(JSON.stringify(commands))
  must(length <= longestTurn, 'This turn holds as much as one can. End it, then go on; nothing was changed.')
  await assertSpace(transaction, 'seatDraft', { code }, { bytes: length, besides: { seatId: id } })
}

/** The drafts of a room that changed since a revision. One that is too large to be read was made to bring a server down. */
export async function readDrafts(
  db: Kysely<Schema>,
  code: string,
  since: number,
): Promise<(readonly [seatId: string, commands: readonly unknown[]])[]> {
  const changed = db.selectFrom('seatDraft').where('code', '=', code).where('revision', '>', since)
  const sizes = changed.select(['seatId', bytesOfCommands.as('bytes')]).where(bytesOfCommands, '<=', readableTurn)
  const seats = firstThatFit(await sizes.orderBy('bytes').execute(), growth.seatDraft.bytes).map(({ seatId }) => seatId)
  if (seats.length === 0) return []
  const drafts = await changed.select(['seatId', 'commands']).where('seatId', 'in', seats).execute()
  return drafts.map(({ seatId, commands }) => [seatId, Object.freeze(JSON.parse(commands) as unknown[])])
}

/** The draft without these commands. */
export function withoutCommands(room: Room, seat: Seat, commands: readonly SentCommand[]): Room {
  const ids = new Set<unknown>(commands.map(({ id }) => id))
  const draft = draftOf(room, seat)
  const left = draft.filter((command) => !isRecord(command) || !ids.has(command['id']))
  return left.length === draft.length ? room : withDraft(room, seat, left)
}

export function assertNoDrafts(room: Room, seats: readonly Seat[] = seated(room)): void {
  const waiting = seats.find((seat) => draftOf(room, seat).length > 0)
  must(!waiting, `${waiting?.name} has changes that wait for the end of the turn. It has to end first, or be skipped.`)
}

/** Takes a seat's draft away for good. Its account can still read what it was. */
export async function setDraftAside(transaction: Transaction<Schema>, room: Room, seat: Seat): Promise<Room> {
  const draft = draftOf(room, seat)
  if (draft.length === 0) return room
  await keepAside(transaction, seat, draft)
  return withDraft(room, seat, [])
}
