import type { Kysely } from 'kysely'
import { remembered } from '#model/base/remembered.ts'
import type { Schema } from '../../database/schema.ts'
import { writeBody } from './record-body.ts'
import type { StoredRoom } from './stored-room.ts'

const textsOf = remembered((record: object): readonly string[] => {
  const named: string[] = []
  writeBody(record, (hash) => named.push(hash))
  return named
})

/** Takes the long texts that nothing in a campaign names any longer out of memory and the database. */
export async function cleanRoom(db: Kysely<Schema>, room: StoredRoom): Promise<StoredRoom> {
  const { code, stores } = room
  const named = new Set<string>()
  for (const { records } of stores.values())
    for (const record of records)
      if (typeof record === 'object' && record) for (const hash of textsOf(record)) named.add(hash)
  const texts = new Map([...room.texts].filter(([hash]) => named.has(hash)))
  const unused = [...room.texts.keys()].filter((hash) => !named.has(hash))
  if (unused.length > 0) await db.deleteFrom('longText').where('code', '=', code).where('hash', 'in', unused).execute()
  return { ...room, texts }
}
