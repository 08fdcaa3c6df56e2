import type { Journal } from '#model/records/journal/journal.ts'
import { idbRequest } from './idb.ts'
import { linksOf, namedReports, type StoredReport, withoutSnapshots } from './report-snapshots.ts'
import { withoutPictures, withPictures } from './section-pictures.ts'
import { withoutSlices, withSlices } from './section-slices.ts'

/**
 * Each section of the journal has a record of its own: in a single one, a line in the history would write all maps
 * again. The `journal` record only names them. Journals of older versions are still whole in that record; the next
 * change moves their sections out.
 */
export interface JournalRecord {
  sections?: readonly SectionName[]
  value?: Partial<Journal>
}

type SectionName = keyof Journal

/** Asked for ahead of a change, it costs nobody any time. */
export const readJournalRecord = (meta: IDBObjectStore) => readRecord<JournalRecord>(meta, 'journal')

const recordId = (name: SectionName) => `journal:${name}`

async function readRecord<T>(meta: IDBObjectStore, id: string): Promise<Partial<T>> {
  return (await idbRequest<Partial<T> | undefined>(meta.get(id), 'The ledger could not be read.')) ?? {}
}

/**
 * The journal as it is stored. With an earlier version at hand, and the names of what was written since, only that is
 * read.
 */
export async function readStoredJournal(
  meta: IDBObjectStore,
  earlier?: Journal,
  written?: readonly SectionName[],
): Promise<unknown> {
  const { sections = [], value } = await readJournalRecord(meta)
  const isRead = (name: SectionName) => !earlier || !written || written.includes(name)
  const stored = await Promise.all(
    sections.filter(isRead).map(async (name) => {
      const { value: section } = await readRecord<{ value: unknown }>(meta, recordId(name))
      const read =
        name === 'reports'
          ? namedReports(meta, section)
          : withPictures(meta, name, await withSlices(meta, name, section))
      return [name, await read] as const
    }),
  )
  const kept = sections.filter((name) => !isRead(name)).map((name) => [name, earlier?.[name]] as const)
  return { ...value, ...Object.fromEntries([...stored, ...kept]) }
}

/** Writes the sections that changed, and those that have no record of their own yet; gives the names of both. */
export async function writeJournal(
  meta: IDBObjectStore,
  before: Partial<Journal>,
  after: Journal,
  { sections = [], value }: JournalRecord,
): Promise<readonly SectionName[]> {
  const names = (Object.keys(after) as SectionName[]).filter((name) => after[name] !== undefined)
  const isKept = (name: SectionName) => sections.includes(name) && before[name] === after[name]
  const written = names.filter((name) => !isKept(name))
  const removed = sections.filter((name) => !names.includes(name))
  const reports =
    written.includes('reports') || removed.includes('reports')
      ? await withoutSnapshots(meta, await readStoredReports(meta), {
          before: before.reports,
          after: after.reports,
          links: linksOf(after),
        })
      : undefined
  for (const name of written) {
    const value =
      name === 'reports' ? reports : await withoutSlices(meta, name, await withoutPictures(meta, name, after[name]))
    meta.put({ id: recordId(name), value })
  }
  for (const name of removed) {
    await withoutPictures(meta, name, undefined)
    await withoutSlices(meta, name, undefined)
    meta.delete(recordId(name))
  }
  if (value || removed.length > 0 || names.length > sections.length) meta.put({ id: 'journal', sections: names })
  return written
}

async function readStoredReports(meta: IDBObjectStore): Promise<readonly StoredReport[]> {
  const { value = [] } = await readRecord<{ value: readonly StoredReport[] }>(meta, recordId('reports'))
  return value
}
