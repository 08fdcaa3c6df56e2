import 'fake-indexeddb/auto'
import { IDBFactory } from 'fake-indexeddb'
import { closeCampaignDb } from '../db/campaign-db.ts'

/** Every test begins with it: all tests share one process, and so one device, with whatever the last one left there. */
export async function emptyDevice(): Promise<void> {
  await closeCampaignDb()
  globalThis.indexedDB = new IDBFactory()
}
