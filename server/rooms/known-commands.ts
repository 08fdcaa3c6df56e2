import type { Transaction } from 'kysely'
import { commandSchema } from '#model/engine/vocabulary.ts'
import type { Schema } from '../database/schema.ts'
import { draftOf, keepAside, withDraft } from './drafts.ts'
import type { Room, Seat } from './room.ts'

/** Whether this version still knows a command. Devices refuse everything that comes with one they don't know. */
export function isKnown(command: unknown): boolean {
  return commandSchema.safeParse(command).success
}

export async function withoutUnknown(transaction: Transaction<Schema>, room: Room, seat: Seat): Promise<Room> {
  const draft = draftOf(room, seat)
  const unknown = draft.filter((command) => !isKnown(command))
  if (unknown.length === 0) return room
  await keepAside(transaction, seat, unknown)
  return withDraft(room, seat, draft.filter(isKnown))
}
