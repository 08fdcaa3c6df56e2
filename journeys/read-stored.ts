/*
 * Reads the campaign's records straight from IndexedDB and returns them as one plain object. The
 * live stores are read in a single transaction, and the ledgers of ended sessions are unpacked
 * from JSON text kept in the `meta` store.
 */
import type { Purse } from '#model/records/characters/purse.ts'
import type { Holding } from '#model/records/items/holding.ts'
import type { ActivityEvent } from '#model/records/journal/activity-event.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import type { StockLine } from '#model/records/shops/stock-line.ts'

export interface Stored {
  purses: Purse[]
  holdings: Holding[]
  stock: StockLine[]
  ledger: LedgerLine[]
  /** The ledgers of play sessions that have ended. */
  ended: LedgerLine[]
  receipts: { id: string }[]
  events: ActivityEvent[]
}

/** The campaign as the database has it, read in the page without the application's help. */
export async function readStored(): Promise<Stored> {
  // The handlers are set after the request is made, yet miss nothing, because its events fire in a
  // later task.
  const answer = <T>(request: IDBRequest<T>) =>
    new Promise<T>((done, fail) => {
      request.onsuccess = () => done(request.result)
      request.onerror = () => fail(request.error ?? new Error('It could not be read.'))
    })
  const db = await answer(indexedDB.open('velto'))
  const transaction = db.transaction(['purses', 'holdings', 'stock', 'ledger', 'meta'])
  const all = <T>(store: string) => answer<T[]>(transaction.objectStore(store).getAll())
  const kept = <T>(id: string) => answer<T | undefined>(transaction.objectStore('meta').get(id))
  // The semicolon is the character right after the colon, so the range takes in every key that
  // begins with `report-snapshot:`.
  const texts = IDBKeyRange.bound('report-snapshot:', 'report-snapshot;')
  // All requests are placed at once, since a transaction closes by itself when none is pending.
  const [purses, holdings, stock, ledger, sessions, commands, history] = await Promise.all([
    all<Purse>('purses'),
    all<Holding>('holdings'),
    all<StockLine>('stock'),
    all<LedgerLine>('ledger'),
    answer<{ snapshot: string }[]>(transaction.objectStore('meta').getAll(texts)),
    kept<{ receipts: { id: string }[] }>('commandReceipts'),
    kept<{ value: ActivityEvent[] }>('journal:events'),
  ])
  db.close()
  const ended = sessions.flatMap(({ snapshot }) => (JSON.parse(snapshot) as Stored).ledger)
  return { purses, holdings, stock, ledger, ended, receipts: commands?.receipts ?? [], events: history?.value ?? [] }
}
