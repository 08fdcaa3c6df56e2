import { deepFreeze } from '#model/base/frozen.ts'
import { mendedGoods } from '#model/checks/mended-goods.ts'
import { inIdOrder } from '#model/checks/in-id-order.ts'
import type { CampaignTable, TableRecords } from '#model/records/campaign-table.ts'
import { readJournal } from '#model/records/journal/journal.ts'
import { normalizeRealm } from '#model/rules/prices/realm-conditions.ts'
import { type RecordStore, recordStores } from '#model/records/record-stores.ts'
import { idbRequest } from './idb.ts'
import { readStoredJournal } from './journal-sections.ts'
import { withReceipts } from './report-snapshots.ts'
import { mendEstates } from './mend-estates.ts'
import { type MetaSection, metaSections } from './meta-sections.ts'
import type { Written } from './revision.ts'

const unreadable = 'The ledger could not be read.'

/** An earlier version of the campaign that this window knows, and what was written since, if that can be told. */
interface KnownTable {
  table: CampaignTable
  written?: Written
}

interface ReadTable {
  table: CampaignTable
  /** The same before anything in it was mended: the next change writes that, too. */
  stored: CampaignTable
}

/** The whole campaign as the database holds it, inside a transaction over its stores. */
export async function readTable(transaction: IDBTransaction, known?: KnownTable): Promise<ReadTable> {
  const meta = transaction.objectStore('meta')
  const records = <K extends RecordStore>(name: K) => readRecords(transaction.objectStore(name), name, known)
  const section = async (name: MetaSection) => {
    if (known?.written && !known.written.sections.includes(name)) return known.table[name]
    const { id, read } = metaSections[name]
    return read(await idbRequest<Record<string, unknown> | undefined>(meta.get(id), unreadable))
  }
  const [purses, holdings, shops, stock, ledger, realm, listings, loans, sheets, notes, handouts, journal] =
    await Promise.all([
      records('purses'),
      records('holdings'),
      records('shops'),
      records('stock'),
      records('ledger'),
      section('realm'),
      section('listings'),
      section('loans'),
      section('sheets'),
      section('notes'),
      section('handouts'),
      readStoredJournal(meta, known?.table.journal, known?.written?.journal),
    ])
  const read = {
    purses,
    holdings,
    shops,
    stock,
    ledger,
    listings,
    loans,
    sheets,
    notes,
    handouts,
    realm: normalizeRealm(realm),
    // Frozen first: what is learned of it now needn't be learned again by the first screen and the first command.
    journal: readJournal(deepFreeze(journal)),
  } as CampaignTable
  const mended = mendEstates(mendedGoods(read))
  const table = await withReceipts(meta, inIdOrder(deepFreeze(mended), known?.table))
  // Records that only changed their places are stored already.
  const isMended = table.journal !== read.journal || recordStores.some((name) => mended[name] !== read[name])
  const parts = [...recordStores, 'journal'] as const
  const stored = isMended ? { ...table, ...Object.fromEntries(parts.map((name) => [name, read[name]])) } : table
  return { table, stored }
}

async function readRecords<K extends RecordStore>(
  store: IDBObjectStore,
  name: K,
  known: KnownTable | undefined,
): Promise<readonly TableRecords[K][]> {
  if (!known?.written) return idbRequest<TableRecords[K][]>(store.getAll(), unreadable)
  const { [name]: ids = [] } = known.written.records
  const list = known.table[name] as readonly TableRecords[K][]
  if (ids.length === 0) return list
  const read = (id: string) => idbRequest<TableRecords[K] | undefined>(store.get(id), unreadable)
  const found = (await Promise.all(ids.map(read))).filter((record) => record !== undefined)
  const changed = new Set(ids)
  return [...list.filter(({ id }) => !changed.has(id)), ...found]
}
