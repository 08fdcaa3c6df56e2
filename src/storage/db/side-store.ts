import { endWhenLeft, idbTransaction } from './idb.ts'

/** A database of its own for what can be fetched again: trouble with it only costs time. */
export function sideStore(database: string, store: string) {
  /** Null without a database: each window fetches its own then. */
  const open = () =>
    new Promise<IDBDatabase | null>((done) => {
      try {
        const request = indexedDB.open(database, 1)
        request.onupgradeneeded = () => request.result.createObjectStore(store)
        let isLate = false
        request.onsuccess = () => (isLate ? request.result.close() : done(request.result))
        request.onerror = () => done(null)
        request.onblocked = () => {
          isLate = true
          done(null)
        }
      } catch {
        done(null)
      }
    })
  return async (mode: IDBTransactionMode, work: (kept: IDBObjectStore) => Promise<void>): Promise<void> => {
    const db = await open()
    if (!db) return
    try {
      const transaction = endWhenLeft(db.transaction(store, mode))
      const done = idbTransaction(transaction)
      await Promise.all([work(transaction.objectStore(store)), done])
    } catch {
      // What wasn't kept is fetched again.
    } finally {
      db.close()
    }
  }
}
