import { must, refuse } from '#model/base/refusal.ts'
import { reloadWithResume } from '#platform/navigation-resume.ts'
import { campaignDatabaseName, takenAway } from '../state/active-campaign.ts'
import { storedCampaigns } from '../state/campaign-entries.ts'
import { isGuestSession } from '../state/guest-session.ts'
import { assertNotPreviewing } from '../state/preview.ts'
import { endWhenLeft, idbRequest, storageFault } from './idb.ts'

export const databaseVersion = 3

/** The stores, each keyed by `id`, with the field that an index finds records by. */
export const databaseStores = {
  books: undefined,
  articles: 'bookId',
  purses: undefined,
  holdings: 'purseId',
  shops: undefined,
  stock: 'shopId',
  ledger: undefined,
  meta: undefined,
  catalog: undefined,
  lexicon: undefined,
} as const satisfies Record<string, string | undefined>

export type StoreName = keyof typeof databaseStores

export const storeNames = Object.keys(databaseStores) as StoreName[]

let connection: { name: string; opening: Promise<IDBDatabase> } | undefined

/** The open campaign's database, opened once and shared by all that ask. */
export function openCampaignDb(): Promise<IDBDatabase> {
  const name = campaignDatabaseName()
  if (connection?.name === name) return connection.opening
  const opening = databaseFactory().then((factory) => open(factory, name))
  const opened = { name, opening }
  connection = opened
  const forget = () => {
    if (connection === opened) connection = undefined
  }
  // A failed opening is forgotten, so that the next call tries again.
  opening.then((db) => {
    watchTransactions(db)
    db.onversionchange = () => {
      db.close()
      forget()
    }
    db.onclose = () => {
      takenAway.add(name)
      forget()
      reloadWhenCutOff(name)
    }
  }, forget)
  return opening
}

/** What the open campaign keeps beside its lists, to be read. */
export async function readMeta(): Promise<IDBObjectStore> {
  return (await openCampaignDb()).transaction('meta').objectStore('meta')
}

/**
 * An iPhone may end what holds the databases while a page is in the background. Safari leads only a page that is loaded
 * anew to the next one: in this one, nothing could be saved any more.
 */
function reloadWhenCutOff(name: string): void {
  const request = indexedDB.open(name)
  // The browser removed it instead: the next change writes it back.
  request.onupgradeneeded = () => request.transaction?.abort()
  request.onsuccess = () => request.result.close()
  request.onerror = () => {
    // Where each new page is cut off, too, it stays for as long as it takes to read what is wrong.
    if (/server lost/.test(`${request.error?.message}`)) setTimeout(reloadWithResume, 10_000 - performance.now())
  }
}

/**
 * Does something with the database of a campaign that may not be open here any more: what took minutes to make belongs
 * where it was begun.
 */
export async function withCampaignDb<T>(name: string, action: (db: IDBDatabase) => Promise<T>): Promise<T> {
  if (isGuestSession() || name === campaignDatabaseName()) return action(await openCampaignDb())
  must(
    storedCampaigns()?.some(({ db }) => db === name),
    'The campaign in which this was begun was removed.',
  )
  return withDatabase(name, action)
}

/** The same for one that no campaign has yet. */
export async function withDatabase<T>(name: string, action: (db: IDBDatabase) => Promise<T>): Promise<T> {
  const db = await open(await databaseFactory(), name)
  try {
    watchTransactions(db)
    return await action(db)
  } finally {
    db.close()
  }
}

/** While the DM previews as a player, nothing may be written, whoever tries. */
function watchTransactions(db: IDBDatabase): void {
  const begin = db.transaction.bind(db)
  db.transaction = (stores, mode, options) => {
    if (mode && mode !== 'readonly') assertNotPreviewing()
    return endWhenLeft(begin(stores, mode, options))
  }
}

/** Forgets the connection and closes it; the next call opens whatever campaign is active then. */
export async function closeCampaignDb(): Promise<void> {
  const closing = connection?.opening
  connection = undefined
  const db = await closing?.catch(() => undefined)
  db?.close()
}

let guestFactory: Promise<IDBFactory> | undefined

/** The browser's own databases, or for a guest some that live in this page's memory and end with it. */
async function databaseFactory(): Promise<IDBFactory> {
  if (isGuestSession()) {
    guestFactory ??= import('fake-indexeddb').then((memory) => new memory.IDBFactory())
    return guestFactory
  }
  return globalThis.indexedDB ?? refuse('Library storage is only available in the browser.')
}

/** Removes a campaign's database; while another window holds it open, this waits. */
export async function deleteCampaignDb(name: string): Promise<void> {
  takenAway.delete(name)
  if (connection?.name === name) await closeCampaignDb()
  if (globalThis.indexedDB) await idbRequest(indexedDB.deleteDatabase(name), 'That campaign could not be removed.')
}

/** Whether this device has ever kept a campaign under that name. Browsers that don't tell may have one. */
export async function isCampaignStored(name: string): Promise<boolean> {
  const known = await globalThis.indexedDB?.databases?.().catch(() => undefined)
  return known?.some((database) => database.name === name) ?? true
}

function open(factory: IDBFactory, name: string): Promise<IDBDatabase> {
  return new Promise((done, fail) => {
    const request = factory.open(name, databaseVersion)
    request.onupgradeneeded = () => {
      if (request.transaction) endWhenLeft(request.transaction)
      const db = request.result
      for (const [store, indexed] of Object.entries(databaseStores)) {
        if (db.objectStoreNames.contains(store)) continue
        const created = db.createObjectStore(store, { keyPath: 'id' })
        if (indexed) created.createIndex(indexed, indexed)
      }
    }
    let blocked = false
    request.onblocked = () => {
      blocked = true
      fail(new Error('Close other Coinreckoner tabs, then reload.'))
    }
    request.onerror = () => fail(storageFault(request.error) ?? new Error('Could not open the library.'))
    // Opened after all, when nobody waits for it any more, it would stand in the way of the next one.
    request.onsuccess = () => (blocked ? request.result.close() : done(request.result))
  })
}
