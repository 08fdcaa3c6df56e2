import { openCampaignDb, type StoreName } from './campaign-db.ts'
import { idbTransaction, storageFault } from './idb.ts'

/**
 * Writes all or nothing: what `body` refuses or fails to finish leaves no trace. Inside it, only requests of this very
 * transaction may be awaited, for it ends as soon as it has nothing to do. What is read to decide on a change must be
 * read inside too, or it overwrites what another window did meanwhile.
 */
export async function writeTransaction<T>(
  stores: readonly StoreName[],
  body: TransactionBody<T>,
  otherwise?: string,
): Promise<T> {
  return writeInto(await openCampaignDb(), stores, body, otherwise)
}

/** The same for what the campaign keeps beside its lists. */
export function writeMeta<T>(body: (meta: IDBObjectStore) => T | Promise<T>, otherwise?: string): Promise<T> {
  return writeTransaction(['meta'], (transaction) => body(transaction.objectStore('meta')), otherwise)
}

type TransactionBody<T> = (transaction: IDBTransaction) => T | Promise<T>

/** The same in a database that is open already. */
export async function writeInto<T>(
  db: IDBDatabase,
  stores: readonly StoreName[],
  body: TransactionBody<T>,
  otherwise = 'The ledger could not be saved.',
): Promise<T> {
  const transaction = db.transaction(stores, 'readwrite')
  const written = idbTransaction(transaction, otherwise)
  // It may fail while the body still waits for a request; both are told below.
  written.catch(() => undefined)
  try {
    const result = await body(transaction)
    commit(transaction)
    await written
    return result
  } catch (error) {
    abort(transaction)
    await written.catch(() => undefined)
    // Where a full disk, say, ended it, the body only learned that its requests were dropped.
    throw storageFault(transaction.error ?? error)
  }
}

/** Says that nothing more will come: otherwise the browser tells the page of each write first, and waits for what it says. */
function commit(transaction: IDBTransaction): void {
  try {
    transaction.commit()
  } catch {
    // It is over, or a request of it still runs: it ends by itself then.
  }
}

/** A transaction that has already ended can't be aborted, and needn't be. */
function abort(transaction: IDBTransaction): void {
  try {
    transaction.abort()
  } catch {
    return
  }
}
