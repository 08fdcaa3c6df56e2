import { roomLink } from '../state/room-link.ts'
import { deleteCampaignDb, storeNames, withDatabase } from './campaign-db.ts'
import { idbRequest } from './idb.ts'
import { noteUnlisted } from './unlisted-databases.ts'
import { writeInto, writeMeta } from './write-transaction.ts'

/*
 * A campaign that was played in a room knows which, and whether it was changed after it had left: what this device did
 * alone is nowhere else.
 */

const id = 'roomCopy'

interface RoomCopy {
  code: string
  isChanged?: true
  /** Since it left: until when it has all that was done there, by the server's clock. */
  knownUntil?: number
}

/** Notes that the campaign is what its room has. */
export function noteRoomCopy(meta: IDBObjectStore): void {
  const { code } = roomLink()
  if (code) meta.put({ id, code })
}

/** Notes how much it has of the room, which may go on without this device. */
export function noteLeaving(knownUntil: number): Promise<void> {
  return writeMeta(async (meta) => {
    const copy = await readCopy(meta)
    if (copy) meta.put({ ...copy, knownUntil })
  })
}

/** What to store once the campaign is changed, which no room hears of unless it is played there now. */
export async function noteOfOwnChange(meta: IDBObjectStore): Promise<RoomCopy | undefined> {
  return roomLink().joined ? undefined : noteOfChange(meta)
}

/** The same for what its room never took, which stays in the campaign when that leaves. */
export function noteUnsentChange(): Promise<void> {
  return writeMeta(async (meta) => {
    const note = await noteOfChange(meta)
    if (note) meta.put(note)
  })
}

async function noteOfChange(meta: IDBObjectStore): Promise<RoomCopy | undefined> {
  const copy = await readCopy(meta)
  return copy && !copy.isChanged ? { ...copy, isChanged: true } : undefined
}

/** What takes the campaign's place didn't come from its room either. */
export async function replaceRoomCopy(meta: IDBObjectStore, replace: () => Promise<void>): Promise<void> {
  const copy = await readCopy(meta)
  await replace()
  if (copy) meta.put({ ...copy, isChanged: true })
}

/** The room that a campaign came from, or has left. */
export function roomOfCopy(database: string): Promise<RoomCopy | undefined> {
  return withDatabase(database, (db) => readCopy(db.transaction('meta').objectStore('meta')))
}

const readCopy = (meta: IDBObjectStore) => idbRequest<RoomCopy | undefined>(meta.get(id))

/** Whether a campaign left that room, or any, and was changed since. */
export function stateSinceRoom(database: string, code?: string): Promise<'changed' | 'same' | undefined> {
  return withDatabase(database, async (db) => {
    const transaction = db.transaction(['meta', 'purses'])
    const copy = await readCopy(transaction.objectStore('meta'))
    if (copy && copy.code === (code ?? copy.code)) return copy.isChanged ? 'changed' : 'same'
    // Backups and earlier versions note nothing: whatever is there may have been changed.
    return code === undefined && (await idbRequest(transaction.objectStore('purses').count())) > 0
      ? 'changed'
      : undefined
  })
}

/** From now on it is a campaign of its own, whatever room it came from. */
export function forgetRoomCopy(database: string): Promise<void> {
  return withDatabase(database, (db) => writeInto(db, ['meta'], (write) => void write.objectStore('meta').delete(id)))
}

/** Fills a new database with all that another one has, or leaves none. */
export async function copyDatabase(from: string, to: string): Promise<void> {
  const copyAll = async (source: IDBDatabase, target: IDBDatabase) => {
    for (const name of storeNames) {
      // Single records of this one hold large maps.
      const mostAtOnce = name === 'meta' ? 10 : 1000
      let records: { id: string }[] = []
      do {
        const last = records.at(-1)
        const rest = last && IDBKeyRange.lowerBound(last.id, true)
        records = await idbRequest(source.transaction(name).objectStore(name).getAll(rest, mostAtOnce))
        const batch = records
        await writeInto(target, [name], (transaction) => {
          for (const record of batch) transaction.objectStore(name).put(record)
        })
      } while (records.length === mostAtOnce)
    }
  }
  await noteUnlisted(to)
  try {
    await withDatabase(from, (source) => withDatabase(to, (target) => copyAll(source, target)))
  } catch (error) {
    await deleteCampaignDb(to).catch(() => undefined)
    throw error
  }
}
