import { Refusal } from '#model/base/refusal.ts'

const isFullDisk = (error: unknown) =>
  error instanceof DOMException && /QuotaExceeded|NO_SPACE/.test(`${error.name} ${error.message}`)

/** What a failure of the browser's storage is told as: of a full disk browsers speak in terms of their own. */
export function storageFault(error: unknown): unknown {
  return isFullDisk(error)
    ? new Refusal('This device has no space left. Nothing was saved; free some and try again.')
    : error
}

/**
 * The browser's own database interface with promises. Between the requests of a transaction nothing else may be awaited:
 * it ends as soon as it has nothing to do.
 */
export function idbRequest<T>(request: IDBRequest<T>, otherwise = 'Library storage failed.'): Promise<T> {
  return new Promise((done, fail) => {
    request.onsuccess = () => done(request.result)
    request.onerror = () => fail(storageFault(request.error) ?? new Error(otherwise))
  })
}

/** Waits until everything of a transaction is written, or nothing. */
export function idbTransaction(transaction: IDBTransaction, otherwise = 'Library storage failed.'): Promise<void> {
  return new Promise((done, fail) => {
    transaction.oncomplete = () => done()
    // A failed request ends in this too, and only now the transaction knows why.
    transaction.onabort = () => fail(storageFault(transaction.error) ?? new Error(otherwise))
  })
}

const running = new Set<IDBTransaction>()

/**
 * Safari keeps a page that was left, to show it again. A transaction that isn't over by then stands still with it, and
 * holds up every other page that needs the same database.
 */
export function endWhenLeft(transaction: IDBTransaction): IDBTransaction {
  running.add(transaction)
  const forget = () => running.delete(transaction)
  transaction.addEventListener('complete', forget)
  transaction.addEventListener('abort', forget)
  keepNextWrite(transaction)
  return transaction
}

/**
 * After one that found the disk full, Firefox lets the next transaction only delete. An empty one takes that upon itself:
 * what was too large is told already, and the change that follows may be a small one.
 */
function keepNextWrite(transaction: IDBTransaction): void {
  let isFull = false
  // Whoever hears of it ends the transaction, which then knows of no fault itself.
  transaction.addEventListener('error', ({ target }) => (isFull ||= isFullDisk((target as IDBRequest).error)))
  transaction.addEventListener('abort', () => {
    if (!isFull && !isFullDisk(transaction.error)) return
    try {
      transaction.db.transaction(transaction.objectStoreNames, 'readwrite')
    } catch {
      // The database was closed meanwhile. Opened again, it takes everything.
    }
  })
}

globalThis.window?.addEventListener('pagehide', ({ persisted }) => {
  if (!persisted) return
  for (const transaction of running) {
    try {
      transaction.abort()
    } catch {
      // It is over, but the page hasn't heard of it.
    }
  }
})
