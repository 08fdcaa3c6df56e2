/*
 * Writes the step from one version of a campaign to the next into a transaction that the caller
 * has opened, and returns which records, sections and parts of the journal it touched. Lists,
 * sections and journal are compared by identity, so a change made inside an object that both
 * versions share goes unnoticed. The puts and deletes for lists and sections are only queued here,
 * and their failures surface through the transaction.
 */
import { listChange } from '#model/base/list-change.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { type RecordStore, recordStores } from '#model/records/record-stores.ts'
import { type JournalRecord, writeJournal } from './journal-sections.ts'
import { type MetaSection, metaSections } from './meta-sections.ts'
import type { Written } from './revision.ts'

const sectionNames = Object.keys(metaSections) as MetaSection[]

/**
 * Writes exactly what differs between two versions of a campaign: records that are the same object are the same. An
 * emptied database holds a version without anything.
 */
export async function writeDifference(
  transaction: IDBTransaction,
  before: Partial<CampaignTable>,
  after: CampaignTable,
  journalRecord: JournalRecord = {},
): Promise<Written> {
  const records: Partial<Record<RecordStore, string[]>> = {}
  for (const name of recordStores) {
    if (before[name] === after[name]) continue
    const store = transaction.objectStore(name)
    const { added, removed } = listChange<{ id: string }>(before[name] ?? [], after[name])
    const kept = new Set(added.map((record) => record.id))
    // An edited record may be in `removed` under the id that it still has in `added`. Deletes are
    // queued after puts, so without this filter they would erase the new version.
    const gone = removed.filter(({ id }) => !kept.has(id))
    for (const record of added) store.put(record)
    for (const { id } of gone) store.delete(id)
    records[name] = [...kept, ...gone.map(({ id }) => id)]
  }
  const meta = transaction.objectStore('meta')
  const sections = sectionNames.filter((name) => before[name] !== after[name])
  for (const name of sections) meta.put({ ...writeSection(name, after), id: metaSections[name].id })
  const journal =
    before.journal === after.journal ? [] : await writeJournal(meta, before.journal ?? {}, after.journal, journalRecord)
  return { records, sections, journal }
}

/**
 * The type parameter ties the section's writer to the value of the same section, which a plain
 * union of names could not.
 */
function writeSection<K extends MetaSection>(name: K, table: CampaignTable): Record<string, unknown> {
  return metaSections[name].write(table[name])
}
