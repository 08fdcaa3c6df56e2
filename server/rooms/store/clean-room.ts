import type { Kysely } from 'kysely'
import type { Schema } from '../../database/schema.ts'
import { writeBody } from './record-body.ts'
import type { StoredRoom } from './stored-room.ts'

/**
 * Deletes the long texts that nothing in a campaign names any longer. Processes that know an earlier version read this
 * one as a whole: they would take such a text for stored.
 */
export async function cleanRoom(db: Kysely<Schema>, room: StoredRoom): Promise<StoredRoom> {
  const { code, stores } = room
  const named = new Set<string>()
  for (const { records } of stores.values()) for (const record of records) writeBody(record, (hash) => named.add(hash))
  const texts = new Map([...room.texts].filter(([hash]) => named.has(hash)))
  const unused = [...room.texts.keys()].filter((hash) => !named.has(hash))
  if (unused.length > 0) await db.deleteFrom('longText').where('code', '=', code).where('hash', 'in', unused).execute()
  return { ...room, texts }
}
