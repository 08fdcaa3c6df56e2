import { Refusal } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { recordStores } from '#model/records/record-stores.ts'
import { type CommandReceipt, readReceipts } from '../rules/receipts.ts'
import { shareUnchanged } from '../rules/share-unchanged.ts'
import { campaignDatabaseName, listActiveCampaign, takenAway } from '../state/active-campaign.ts'
import { openCampaignDb, type StoreName, withCampaignDb } from './campaign-db.ts'
import { idbRequest } from './idb.ts'
import { withEstateRules } from './mend-estates.ts'
import { nextRevision, readRevision, type Revision, writtenSince } from './revision.ts'
import { readTable } from './read-table.ts'
import { readJournalRecord } from './journal-sections.ts'
import { noteOfOwnChange } from './room-copy.ts'
import { writeDifference } from './write-table.ts'
import { writeTransaction } from './write-transaction.ts'

/** All that a campaign's table lives in: each change holds them together, so two windows never interleave. */
const tableStores: readonly StoreName[] = [...recordStores, 'meta']

/**
 * The table as this window last committed or read it. Every change of the campaign leaves a new stamp in the database;
 * as long as the stamp is the known one, nobody else has written and nothing needs reading again.
 */
let known: Known | undefined

interface Known {
  database: string
  stamp: string
  table: CampaignTable
  /** Other than the table only while the database lacks what was mended in it. */
  stored: CampaignTable
}

/** Whether the device has nothing left of the campaign that this window still shows. */
async function isLost(transaction: IDBTransaction): Promise<boolean> {
  const { name } = transaction.db
  if (known?.database !== name || !takenAway.has(name)) return false
  return !(await idbRequest<unknown>(transaction.objectStore('meta').get('seeded')))
}

/** What no schema here takes of a campaign that this window could read before was written by a later version. */
function blameUpdate(error: unknown): never {
  const isUnknown = error instanceof Refusal && error.cause
  throw isUnknown ? new Refusal('Coinreckoner was updated. Reload the page, then try again.') : error
}

async function readCurrent(transaction: IDBTransaction): Promise<Known & { revision: Revision }> {
  const revision = readRevision(await idbRequest<unknown>(transaction.objectStore('meta').get('revision')))
  const database = transaction.db.name
  const earlier = known?.database === database ? known : undefined
  if (earlier && (await isLost(transaction))) {
    return { ...earlier, stored: (await readTable(transaction)).stored, revision }
  }
  if (earlier?.stamp === revision.stamp) return { ...earlier, revision }
  const reading = readTable(transaction, earlier && { ...earlier, written: writtenSince(revision, earlier.stamp) })
  const read = await reading.catch(earlier && blameUpdate)
  const table = earlier ? shareUnchanged(earlier.table, read.table) : read.table
  known = { database, stamp: revision.stamp, table, stored: read.stored === read.table ? table : read.stored }
  return { ...known, revision }
}

/** The open campaign as this window read or wrote it last. */
export function getKnownCampaign(): CampaignTable | undefined {
  return known?.database === campaignDatabaseName() ? known.table : undefined
}

/** Whether this is the open campaign as this window knows it: not an older version, and not another campaign's. */
export function isOpenCampaign(table: CampaignTable): boolean {
  return getKnownCampaign() === table
}

/** The campaign as it is now, whoever wrote it last. */
export async function readCampaign(): Promise<CampaignTable> {
  const db = await openCampaignDb()
  const { table } = await withEstateRules(() => readCurrent(db.transaction(tableStores, 'readonly')))
  return table
}

/** The same for a campaign that may have been left meanwhile. */
export async function readCampaignIn(database: string): Promise<CampaignTable> {
  if (database === campaignDatabaseName()) return readCampaign()
  const read = async (db: IDBDatabase) => (await readTable(db.transaction(tableStores, 'readonly'))).table
  return withCampaignDb(database, (db) => withEstateRules(() => read(db)))
}

/** Makes another version of the campaign, knowing which commands were applied to it. */
type CampaignChange = (
  table: CampaignTable,
  transaction: IDBTransaction,
  receipts: CommandReceipt[],
) => CampaignTable | Promise<CampaignTable>

/**
 * Changes the campaign in one transaction: what `change` refuses or fails to finish leaves no trace. Inside it, only
 * requests of this very transaction may be awaited. While the disk answers, `foresee` may already work out what comes of
 * the table that it most likely has.
 */
export async function changeCampaign(
  change: CampaignChange,
  foresee?: (table: CampaignTable) => void,
): Promise<CampaignTable> {
  const changed = async (transaction: IDBTransaction) => {
    const meta = transaction.objectStore('meta')
    // Asked for together: each answer takes its time, and somebody waits for a button.
    const asked = Promise.all([
      readCurrent(transaction),
      idbRequest<unknown>(meta.get('commandReceipts')),
      noteOfOwnChange(meta),
      readJournalRecord(meta),
    ])
    if (known?.database === transaction.db.name) foresee?.(known.table)
    const [{ table: before, stored, revision }, receipts, note, journalRecord] = await asked
    const table = await change(before, transaction, readReceipts(receipts))
    if (table === before) return { table }
    const next = nextRevision(revision, await writeDifference(transaction, stored, table, journalRecord))
    // All of it goes back, and no sample joins it.
    if (await isLost(transaction)) meta.put({ id: 'seeded' })
    meta.put(next)
    if (note) meta.put(note)
    return { table, stamped: { database: transaction.db.name, stamp: next.stamp, table, stored: table } }
  }
  const current = await withEstateRules(() => writeTransaction(tableStores, changed))
  if (current.stamped) {
    known = current.stamped
    if (takenAway.delete(known.database)) listActiveCampaign()
  }
  return current.table
}
