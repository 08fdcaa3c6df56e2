import { randomId } from '#contract/cryptography.ts'
import { storeNames } from './campaign-db.ts'
import { writeTransaction } from './write-transaction.ts'

/** Empties every store of the open campaign's database. */
export function clearCampaignDb(): Promise<void> {
  return writeTransaction(storeNames, (transaction) => {
    for (const name of storeNames) transaction.objectStore(name).clear()
    // Without a stamp of its own, a window that knows a campaign from before would take that for the current one.
    transaction.objectStore('meta').put({ id: 'revision', stamp: randomId() })
  })
}
