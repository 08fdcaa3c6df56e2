import type { Kysely } from 'kysely'
import type { Schema } from '../database/schema.ts'
import type { KeyedHash } from '../keyed-hash.ts'
import { RequestMeter } from '../request-meter.ts'
import { GrowthMeter } from './growth-meter.ts'
import type { Seat } from './room.ts'
import { OpenRooms, type OpenRoomsOptions } from './store/open-rooms.ts'

/** Several devices may share a seat, and each asks more often after a pause. */
const mostOfSeat = 30

/** What the operations of shared rooms work with. */
export interface RoomService {
  db: Kysely<Schema>
  hash: KeyedHash
  rooms: OpenRooms
  /** Counts what each seat asks for. */
  seatMeter: RequestMeter
  /** By seat, the newest roll that it may see, for as many rolls and for the revision that this holds. */
  newestRolls: Map<string, { count: number; revision: number; seq: number }>
  growthMeter: GrowthMeter
}

/** So much text costs about as much as a poll. */
const bytesOfPoll = 100_000
/** However large a campaign is, its devices must be able to open it. */
const mostPolls = 50

/**
 * Counts an answer of many bytes for a seat. Devices get a large campaign a few times in a row, when they open it; a
 * hundred times at once would hold up the whole room.
 */
export function countLarge({ seatMeter }: RoomService, { id }: Pick<Seat, 'id'>, bytes: number): void {
  seatMeter.count(id, Math.min(mostPolls, Math.max(1, bytes / bytesOfPoll)))
}

export function startRooms(db: Kysely<Schema>, hash: KeyedHash, options?: OpenRoomsOptions): RoomService {
  return {
    db,
    hash,
    rooms: new OpenRooms(db, options),
    seatMeter: new RequestMeter(mostOfSeat),
    newestRolls: new Map(),
    growthMeter: new GrowthMeter(),
  }
}
