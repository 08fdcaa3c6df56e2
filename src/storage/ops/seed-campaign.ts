import { openCampaignDb } from '../db/campaign-db.ts'
import { tableStores } from '../db/change-table.ts'
import { idbRequest, idbTransaction } from '../db/idb.ts'
import { sampleCampaign } from '../rules/sample-campaign.ts'

/**
 * Gives a new campaign its first content, once: the marker and the content share one transaction, so that two windows
 * opened together never fill it twice.
 */
export async function seedSampleCampaign(): Promise<void> {
  const db = await openCampaignDb()
  const transaction = db.transaction(tableStores, 'readwrite')
  const written = idbTransaction(transaction, 'The ledger could not be saved.')
  const meta = transaction.objectStore('meta')
  if (!(await idbRequest<unknown>(meta.get('seeded')))) {
    for (const [store, records] of Object.entries(sampleCampaign(() => crypto.randomUUID())))
      for (const record of records) transaction.objectStore(store).put(record)
    meta.put({ id: 'seeded' })
    meta.put({ id: 'revision', stamp: crypto.randomUUID() })
  }
  await written
}
