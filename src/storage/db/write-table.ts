import { changedRange } from '#model/base/changed-range.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { type MetaSection, metaSections } from './meta-sections.ts'

const recordStores = ['purses', 'holdings', 'shops', 'stock', 'ledger'] as const

/** Writes exactly what differs between two versions of a campaign: records that are the same object are the same. */
export function writeDifference(transaction: IDBTransaction, before: CampaignTable, after: CampaignTable): void {
  for (const name of recordStores) {
    if (before[name] === after[name]) continue
    const store = transaction.objectStore(name)
    const { start, endBefore, endAfter } = changedRange(before[name], after[name])
    const known = new Set<unknown>(before[name].slice(start, endBefore))
    const kept = new Set<string>()
    for (const record of after[name].slice(start, endAfter)) {
      kept.add(record.id)
      if (!known.has(record)) store.put(record)
    }
    for (const record of before[name].slice(start, endBefore)) if (!kept.has(record.id)) store.delete(record.id)
  }
  const meta = transaction.objectStore('meta')
  for (const name of Object.keys(metaSections) as MetaSection[]) {
    if (before[name] !== after[name]) meta.put({ ...writeSection(name, after), id: metaSections[name].id })
  }
}

function writeSection<K extends MetaSection>(name: K, table: CampaignTable): Record<string, unknown> {
  return metaSections[name].write(table[name])
}
