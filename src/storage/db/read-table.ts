import { deepFreeze } from '#model/base/frozen.ts'
import { inIdOrder } from '#model/engine/in-id-order.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readJournal } from '#model/records/journal/journal.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import type { StockLine } from '#model/records/shops/stock-line.ts'
import { normalizeRealm } from '#model/rules/prices/realm-conditions.ts'
import { normalizeShop, normalizeStockLine } from '../rules/read-defaults.ts'
import { idbRequest } from './idb.ts'
import { readStoredJournal } from './journal-sections.ts'
import { metaSections } from './meta-sections.ts'

const unreadable = 'The ledger could not be read.'

/**
 * The whole campaign as the database holds it, inside a transaction over its stores. With an earlier version at hand,
 * what never changes isn't read again.
 */
export async function readTable(transaction: IDBTransaction, earlier?: CampaignTable): Promise<CampaignTable> {
  const all = <T>(store: string) => idbRequest<T[]>(transaction.objectStore(store).getAll(), unreadable)
  const meta = transaction.objectStore('meta')
  const section = async ({
    id,
    read,
  }: {
    id: string
    read: (record: Record<string, unknown> | undefined) => unknown
  }) => read(await idbRequest<Record<string, unknown> | undefined>(meta.get(id), unreadable))
  const [purses, holdings, shops, stock, ledger, realm, listings, loans, sheets, notes, handouts, journal] =
    await Promise.all([
      all('purses'),
      all('holdings'),
      all<Shop>('shops'),
      all<StockLine>('stock'),
      all('ledger'),
      section(metaSections.realm),
      section(metaSections.listings),
      section(metaSections.loans),
      section(metaSections.sheets),
      section(metaSections.notes),
      section(metaSections.handouts),
      readStoredJournal(meta, earlier?.journal),
    ])
  const table = {
    purses,
    holdings,
    shops: shops.map(normalizeShop),
    stock: stock.map(normalizeStockLine),
    ledger,
    listings,
    loans,
    sheets,
    notes,
    handouts,
    realm: normalizeRealm(realm),
    journal: readJournal(journal),
  } as CampaignTable
  return inIdOrder(deepFreeze(table))
}
