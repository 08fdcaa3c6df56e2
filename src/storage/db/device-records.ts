import type { Article, Book } from '../rules/book.ts'
import type { CatalogItem } from '../rules/catalog-item.ts'
import { openCampaignDb } from './campaign-db.ts'
import { idbRequest } from './idb.ts'

/** What a campaign has on this device only: it is no part of the table, and no room knows of it. Backups hold it too. */
export interface DeviceRecords {
  books: Book
  articles: Article
  catalog: CatalogItem
  /** Names for the generators. */
  lexicon: { id: string; kind: string; name: string; bookId: string; notes: string }
}

export type DeviceStore = keyof DeviceRecords

export async function readRecords<K extends DeviceStore>(store: K): Promise<DeviceRecords[K][]> {
  const db = await openCampaignDb()
  return idbRequest<DeviceRecords[K][]>(db.transaction(store).objectStore(store).getAll())
}

export async function readRecord<K extends DeviceStore>(store: K, id: string): Promise<DeviceRecords[K] | undefined> {
  const db = await openCampaignDb()
  return idbRequest<DeviceRecords[K] | undefined>(db.transaction(store).objectStore(store).get(id))
}
