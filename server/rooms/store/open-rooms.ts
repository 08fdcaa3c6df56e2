import { getHeapStatistics } from 'node:v8'
import type { Kysely, Transaction } from 'kysely'
import { Refusal } from '#model/base/refusal.ts'
import type { Schema } from '../../database/schema.ts'
import { FewAtATime } from '../../few-at-a-time.ts'
import { sharedWork } from '../../thread-time.ts'
import type { Room } from '../room.ts'
import { totalBytes } from './changed-campaign.ts'
import { loadRoom } from './load-room.ts'
import { bytesOf } from './record-body.ts'
import { saveRoom } from './save-room.ts'
import type { StoredRoom } from './stored-room.ts'

/** How much text of campaigns stays in memory. What a campaign takes there with its views is up to three times as much. */
const memoryBudget = Math.min(200_000_000, getHeapStatistics().heap_size_limit / 8)

/** With what waits for turns to end. */
function memoryOf(room: StoredRoom): number {
  return [...room.drafts.values()].reduce((sum, commands) => sum + bytesOf(commands), totalBytes(room))
}

/** An unused campaign is forgotten after so long. Rows that tell what is gone stay for a day, so no process misses them. */
const memoryTime = 60 * 60_000

/**
 * Never counts up to a number that it had before, not even after an older copy of the data was restored: devices would take
 * what they know of the lost evening for what the room has now. So a revision is at least the second in which it was made,
 * counted from here.
 */
const firstSecond = Date.UTC(2026) / 1000

/** Makes a room's next version; the very same one when nothing happens. */
export type RoomChange = (room: StoredRoom, transaction: Transaction<Schema>) => Room | Promise<Room>

export interface OpenRoomsOptions {
  /**
   * Whether changes take long. Whoever writes to an embedded database keeps all others from writing, so each change is
   * worked out once without it: when it is done, `applyForSeat` remembers what came of it.
   */
  triesFirst?: boolean
}

/** Ends a transaction that has nothing to write. */
class NothingChanged extends Error {
  readonly room: StoredRoom

  constructor(room: StoredRoom) {
    super()
    this.room = room
  }
}

/**
 * The shared campaigns that this process plays, each at the newest revision it knows of. Which process serves a room
 * doesn't matter: each catches up with what the others wrote.
 */
export class OpenRooms {
  readonly #db: Kysely<Schema>
  /** Those unused for the longest time come first. */
  readonly #rooms = new Map<string, { room: StoredRoom; usedAt: number }>()
  readonly #readings = new Map<string, Promise<StoredRoom>>()
  /** One for each room: otherwise those that wait for a busy one would take every connection from the others. */
  readonly #writes = new FewAtATime(Infinity)

  readonly #triesFirst: boolean

  constructor(db: Kysely<Schema>, { triesFirst = false }: OpenRoomsOptions = {}) {
    this.#db = db
    this.#triesFirst = triesFirst
  }

  /** The room as it stands at this revision or a later one. */
  async read(code: string, revision: number): Promise<StoredRoom> {
    const known = this.#known(code)
    if (known && known.revision >= revision) return this.#keep(known)
    // The whole table asks at once when something happened: one reading is enough for all.
    const reading = this.#readings.get(code) ?? this.#readNewest(code)
    this.#readings.set(code, reading)
    const room = await sharedWork(reading)
    return room.revision >= revision ? room : this.read(code, revision)
  }

  async #readNewest(code: string): Promise<StoredRoom> {
    try {
      // One snapshot, or a view could mix two states of the campaign.
      const snapshot = this.#db.transaction().setIsolationLevel('repeatable read')
      return await snapshot.execute(async (transaction) => {
        const row = await transaction.selectFrom('room').selectAll().where('code', '=', code).executeTakeFirstOrThrow()
        const room = await loadRoom(transaction, row, this.#known(code))
        const known = this.#known(code)
        return this.#keep(known && known.revision > room.revision ? known : room)
      })
    } finally {
      this.#readings.delete(code)
    }
  }

  /**
   * Changes a room, all or nothing. Counting its revision up is the lock: of all processes, one writer at a time gets
   * past it. What is refused or changes nothing takes that back; `assess` may still refuse what came of it.
   */
  change(
    code: string,
    change: RoomChange,
    assess?: (before: StoredRoom, after: StoredRoom) => void,
  ): Promise<StoredRoom> {
    return this.#writes.run(code, async () => {
      if (this.#triesFirst) await this.#try(code, change)
      let isWritten = false
      try {
        const after = await this.#db.transaction().execute(async (transaction) => {
          const row = await transaction
            .updateTable('room')
            .set(({ eb }) => ({ revision: eb('revision', '+', 1) }))
            .where('code', '=', code)
            .returningAll()
            .executeTakeFirstOrThrow()
          const known = this.#known(code)
          const before = this.#keep(await loadRoom(transaction, { ...row, revision: row.revision - 1 }, known))
          const next = await change(before, transaction)
          if (next === before) throw new NothingChanged(before)
          const revision = Math.max(row.revision, Math.floor(Date.now() / 1000) - firstSecond)
          const saved = await saveRoom(transaction, before, { ...next, revision })
          assess?.(before, saved)
          isWritten = true
          return saved
        })
        return this.#keep(after)
      } catch (error) {
        if (error instanceof NothingChanged) return error.room
        // Nobody knows whether a commit that failed was done: whoever asks next reads the room anew.
        if (isWritten) this.#rooms.delete(code)
        throw error
      }
    })
  }

  /** Refuses what will be refused, and leaves everything else to the change itself. */
  async #try(code: string, change: RoomChange): Promise<void> {
    const room = await this.#readNewest(code)
    const trial = this.#db.transaction().setIsolationLevel('repeatable read')
    try {
      await trial.execute(async (transaction) => {
        await change(room, transaction)
        throw new NothingChanged(room)
      })
    } catch (error) {
      if (error instanceof Refusal) throw error
    }
  }

  #known(code: string): StoredRoom | undefined {
    const { room, usedAt = 0 } = this.#rooms.get(code) ?? {}
    return Date.now() - usedAt < memoryTime ? room : undefined
  }

  /** Remembers a room, and forgets others that nobody uses, or when memory gets tight. */
  #keep(room: StoredRoom): StoredRoom {
    const now = Date.now()
    this.#rooms.delete(room.code)
    this.#rooms.set(room.code, { room, usedAt: now })
    let total = [...this.#rooms.values()].reduce((sum, each) => sum + memoryOf(each.room), 0)
    for (const [code, { room: each, usedAt }] of this.#rooms) {
      if (code === room.code || (total <= memoryBudget && now - usedAt < memoryTime)) break
      this.#rooms.delete(code)
      total -= memoryOf(each)
    }
    return room
  }
}
