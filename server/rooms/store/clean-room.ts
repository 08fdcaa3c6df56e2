import type { Kysely } from 'kysely'
import type { Schema } from '../../database/schema.ts'
import { allRecords } from './campaign-stores.ts'
import { longTextsOf } from './record-body.ts'
import type { StoredRoom } from './stored-room.ts'

/** Takes the long texts that nothing in a campaign names any longer out of memory and the database. */
export async function cleanRoom(db: Kysely<Schema>, room: StoredRoom): Promise<StoredRoom> {
  const { code, stores } = room
  const named = new Set(allRecords(stores).flatMap((record) => longTextsOf(record).map(([hash]) => hash)))
  const texts = new Map([...room.texts].filter(([hash]) => named.has(hash)))
  const unused = [...room.texts.keys()].filter((hash) => !named.has(hash))
  if (unused.length > 0) await db.deleteFrom('longText').where('code', '=', code).where('hash', 'in', unused).execute()
  return { ...room, texts }
}
