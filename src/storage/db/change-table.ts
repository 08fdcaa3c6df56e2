import type { CampaignTable } from '#model/records/campaign-table.ts'
import { openCampaignDb } from './campaign-db.ts'
import { idbRequest, idbTransaction } from './idb.ts'
import { readTable } from './read-table.ts'
import { writeDifference } from './write-table.ts'

/** All that a campaign's table lives in: each change holds them together, so two windows never interleave. */
export const tableStores = ['purses', 'holdings', 'shops', 'stock', 'ledger', 'meta']

const unsaved = 'The ledger could not be saved.'

/**
 * The table as this window last committed or read it. Every change of the campaign leaves a new stamp in the database;
 * as long as the stamp is the known one, nobody else has written and nothing needs reading again.
 */
let known: { database: string; stamp: string; table: CampaignTable } | undefined

async function readCurrent(transaction: IDBTransaction): Promise<CampaignTable> {
  const record = await idbRequest<{ stamp?: unknown } | undefined>(transaction.objectStore('meta').get('revision'))
  const stamp = typeof record?.stamp === 'string' ? record.stamp : ''
  const database = transaction.db.name
  if (known?.database === database && known.stamp === stamp) return known.table
  const table = await readTable(transaction)
  known = { database, stamp, table }
  return table
}

/** The campaign as it is now, whoever wrote it last. */
export async function readCampaign(): Promise<CampaignTable> {
  const db = await openCampaignDb()
  return readCurrent(db.transaction(tableStores, 'readonly'))
}

/**
 * Changes the campaign in one transaction: what `change` refuses or fails to finish leaves no trace. Inside it, only
 * requests of this very transaction may be awaited.
 */
export async function changeCampaign(
  change: (table: CampaignTable, transaction: IDBTransaction) => CampaignTable | Promise<CampaignTable>,
): Promise<CampaignTable> {
  const db = await openCampaignDb()
  const transaction = db.transaction(tableStores, 'readwrite')
  const written = idbTransaction(transaction, unsaved)
  try {
    const before = await readCurrent(transaction)
    const table = await change(before, transaction)
    if (table !== before) {
      const stamp = crypto.randomUUID()
      writeDifference(transaction, before, table)
      transaction.objectStore('meta').put({ id: 'revision', stamp })
      await written
      known = { database: db.name, stamp, table }
    }
    await written
    return table
  } catch (error) {
    abort(transaction)
    await written.catch(() => undefined)
    throw error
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
