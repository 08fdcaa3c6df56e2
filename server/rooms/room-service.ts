import type { Kysely } from 'kysely'
import type { AccountReader } from '../accounts/read-account.ts'
import type { Schema } from '../database/schema.ts'
import type { KeyedHash } from '../keyed-hash.ts'
import type { OpenRooms } from './store/open-rooms.ts'

/** What the operations of shared rooms work with. */
export interface RoomService {
  db: Kysely<Schema>
  hash: KeyedHash
  rooms: OpenRooms
  readAccount: AccountReader
}
