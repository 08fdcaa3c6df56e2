import type { Transaction } from 'kysely'
import { remembered } from '#model/base/remembered.ts'
import { commandSchema } from '#model/engine/vocabulary.ts'
import type { Schema } from '../database/schema.ts'
import { draftOf, withDraft } from './drafts.ts'
import type { Room, Seat } from './room.ts'
import { keepAside } from './unsent-turns.ts'

/** Whether this version still knows a command. Devices refuse everything that comes with one they don't know. */
function isKnown(command: unknown): boolean {
  return commandSchema.safeParse(command).success
}

const knownIn = remembered((draft: readonly unknown[]) => draft.filter(isKnown))

/** What a seat's devices read of its draft, worked out once. */
export const draftText = remembered((draft: readonly unknown[]) => JSON.stringify(knownIn(draft)))

export async function withoutUnknown(transaction: Transaction<Schema>, room: Room, seat: Seat): Promise<Room> {
  const draft = draftOf(room, seat)
  const known = knownIn(draft)
  if (known.length === draft.length) return room
  const unknown = draft.filter((command) => !known.includes(command))
  await keepAside(transaction, seat, unknown)
  return withDraft(room, seat, known)
}
