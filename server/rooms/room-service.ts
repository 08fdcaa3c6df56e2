import type { Kysely } from 'kysely'
import type { Schema } from '../database/schema.ts'
import type { KeyedHash } from '../keyed-hash.ts'
import { GrowthMeter } from './growth-meter.ts'
import { OpenRooms, type OpenRoomsOptions } from './store/open-rooms.ts'

/** What the operations of shared rooms work with. */
export interface RoomService {
  db: Kysely<Schema>
  hash: KeyedHash
  rooms: OpenRooms
  /** By seat, the newest roll that it may see, for as many rolls and for the revision that this holds. */
  newestRolls: Map<string, { count: number; revision: number; seq: number }>
  growthMeter: GrowthMeter
}

export function startRooms(db: Kysely<Schema>, hash: KeyedHash, options?: OpenRoomsOptions): RoomService {
  return {
    db,
    hash,
    rooms: new OpenRooms(db, options),
    newestRolls: new Map(),
    growthMeter: new GrowthMeter(),
  }
}
