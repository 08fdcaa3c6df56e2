import type { Journal } from '#model/records/journal/journal.ts'
import { idbRequest } from './idb.ts'
import { withoutSnapshots, withSnapshots } from './report-snapshots.ts'

/**
 * Each section of the journal has a record of its own: in a single one, a line in the history would write all maps
 * again. The `journal` record only names them. Journals of older versions are still whole in that record; the next
 * change moves their sections out.
 */
interface JournalRecord {
  sections?: readonly SectionName[]
  value?: Partial<Journal>
}

type SectionName = keyof Journal

const recordId = (name: SectionName) => `journal:${name}`

async function readRecord<T>(meta: IDBObjectStore, id: string): Promise<Partial<T>> {
  return (await idbRequest<Partial<T> | undefined>(meta.get(id), 'The ledger could not be read.')) ?? {}
}

/** The journal as it is stored; with an earlier version at hand, snapshots that never change aren't read again. */
export async function readStoredJournal(meta: IDBObjectStore, earlier?: Journal): Promise<unknown> {
  const { sections = [], value } = await readRecord<JournalRecord>(meta, 'journal')
  const stored = await Promise.all(
    sections.map(async (name) => [name, (await readRecord<{ value: unknown }>(meta, recordId(name))).value]),
  )
  const journal = { ...value, ...(Object.fromEntries(stored) as Partial<Journal>) }
  return journal.reports
    ? { ...journal, reports: await withSnapshots(meta, journal.reports, earlier?.reports) }
    : journal
}

/** Writes the sections that changed, and those that have no record of their own yet. */
export async function writeJournal(meta: IDBObjectStore, before: Journal, after: Journal): Promise<void> {
  const { sections = [], value } = await readRecord<JournalRecord>(meta, 'journal')
  const names = (Object.keys(after) as SectionName[]).filter((name) => after[name] !== undefined)
  const isKept = (name: SectionName) => sections.includes(name) && before[name] === after[name]
  const reports = isKept('reports') ? undefined : withoutSnapshots(meta, before.reports, after.reports)
  for (const name of names)
    if (!isKept(name)) meta.put({ id: recordId(name), value: name === 'reports' ? reports : after[name] })

  const removed = sections.filter((name) => !names.includes(name))
  for (const name of removed) meta.delete(recordId(name))
  if (value || removed.length > 0 || names.length > sections.length) meta.put({ id: 'journal', sections: names })
}
