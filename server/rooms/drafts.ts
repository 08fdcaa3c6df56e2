import { randomUUID } from 'node:crypto'
import type { Transaction } from 'kysely'
import { isRecord } from '#model/base/is-record.ts'
import { must } from '#model/base/refusal.ts'
import type { Schema } from '../database/schema.ts'
import type { SentCommand } from './receipts.ts'
import type { Room, Seat } from './room.ts'
import { seated } from './seats.ts'

/** What a seat has done in its turn so far. The campaign gets it when the turn ends. */
export function draftOf({ drafts }: Room, { id }: Seat): readonly unknown[] {
  return drafts.get(id) ?? []
}

export function withDraft(room: Room, { id }: Seat, commands: readonly unknown[]): Room {
  return { ...room, drafts: new Map([...room.drafts, [id, commands]]) }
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
  must(!waiting, `${waiting?.name} has changes that wait for the end of the turn. Resolve pending turns first.`)
}

/** Takes a seat's draft away for good. Its account can still read what it was. */
export async function setDraftAside(transaction: Transaction<Schema>, room: Room, seat: Seat): Promise<Room> {
  const draft = draftOf(room, seat)
  if (draft.length === 0) return room
  await keepAside(transaction, seat, draft)
  return withDraft(room, seat, [])
}

export async function keepAside(transaction: Transaction<Schema>, { id }: Seat, commands: readonly unknown[]) {
  const unsent = { id: randomUUID(), seatId: id, takenAt: Date.now(), commands: JSON.stringify(commands) }
  await transaction.insertInto('unsentTurn').values(unsent).execute()
}
