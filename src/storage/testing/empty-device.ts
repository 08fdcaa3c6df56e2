import 'fake-indexeddb/auto'
import { IDBFactory } from 'fake-indexeddb'
import { closeCampaignDb } from '../db/campaign-db.ts'
import { forgetDrafts } from '../device/kept-drafts.ts'

/** Every test begins with it: all tests share one process, and so one device, with whatever the last one left there. */
export async function emptyDevice(): Promise<void> {
  await closeCampaignDb()
  if (globalThis.localStorage) forgetDrafts('')
  globalThis.indexedDB = new IDBFactory()
}
