import { listChange } from '#model/base/list-change.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { writeJournal } from './journal-sections.ts'
import { type MetaSection, metaSections } from './meta-sections.ts'

const sectionNames = Object.keys(metaSections) as MetaSection[]
const recordStores = ['purses', 'holdings', 'shops', 'stock', 'ledger'] as const

/** Writes exactly what differs between two versions of a campaign: records that are the same object are the same. */
export async function writeDifference(
  transaction: IDBTransaction,
  before: CampaignTable,
  after: CampaignTable,
): Promise<void> {
  for (const name of recordStores) {
    if (before[name] === after[name]) continue
    const store = transaction.objectStore(name)
    const { added, removed } = listChange<{ id: string }>(before[name], after[name])
    const kept = new Set(added.map((record) => record.id))
    for (const record of added) store.put(record)
    for (const { id } of removed) if (!kept.has(id)) store.delete(id)
  }
  const meta = transaction.objectStore('meta')
  for (const name of sectionNames) {
    if (before[name] !== after[name]) meta.put({ ...writeSection(name, after), id: metaSections[name].id })
  }
  if (before.journal !== after.journal) await writeJournal(meta, before.journal, after.journal)
}

function writeSection<K extends MetaSection>(name: K, table: CampaignTable): Record<string, unknown> {
  return metaSections[name].write(table[name])
}
