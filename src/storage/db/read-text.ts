import { idbRequest } from './idb.ts'

/** The text of an ended session; empty where it is gone. */
export async function readRecord(meta: IDBObjectStore, record: string): Promise<string> {
  const { snapshot } = (await idbRequest<{ snapshot?: string } | undefined>(meta.get(record))) ?? {}
  return snapshot ?? ''
}

/** The same for a worker, which knows nothing of the campaigns on this device but the name of a database. */
export async function readTextIn(database: string, record: string): Promise<string> {
  const opening = indexedDB.open(database)
  // The campaign was removed meanwhile, and nothing must take its place.
  opening.onupgradeneeded = () => opening.transaction?.abort()
  const db = await idbRequest(opening)
  try {
    return await readRecord(db.transaction('meta').objectStore('meta'), record)
  } finally {
    db.close()
  }
}
