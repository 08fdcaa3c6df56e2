import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import { randomId } from '#contract/cryptography.ts'
import { withCampaignDb } from './campaign-db.ts'
import { idbRequest } from './idb.ts'

/**
 * Every ended session leaves a report with the whole campaign in it. Inside the list of reports, a year of them would be
 * written again with every new one: each snapshot has a record of its own instead, which never changes, and the list as
 * it is stored only names it. Lists of older versions still hold their snapshots; the next change moves them out.
 */
export type StoredReport = Omit<CampaignReport, 'snapshot'> & { snapshot?: string; snapshotRecord?: string }

type Reports = readonly CampaignReport[] | undefined

/** The record that a report's snapshot was read from or written to: what this window knows needn't be read again. */
const records = new WeakMap<CampaignReport, string>()

/**
 * The reports as they are to be stored, after the snapshots of new ones were stored and those of removed ones deleted.
 * `stored` are those that the database holds.
 */
export function withoutSnapshots(
  meta: IDBObjectStore,
  stored: readonly StoredReport[],
  before: Reports = [],
  after: Reports = [],
): StoredReport[] {
  const earlier = new Map(before.map((report) => [report.id, report.snapshot]))
  const held = new Map(stored.map(({ id, snapshotRecord }) => [id, snapshotRecord]))
  const next = after.map((report): StoredReport => {
    const { snapshot, ...rest } = report
    let record = earlier.get(report.id) === snapshot ? held.get(report.id) : undefined
    if (record === undefined) {
      record = `report-snapshot:${randomId()}`
      meta.put({ id: record, snapshot })
    }
    records.set(report, record)
    return { ...rest, snapshotRecord: record }
  })
  const used = new Set(next.map(({ snapshotRecord }) => snapshotRecord))
  for (const record of held.values()) if (record !== undefined && !used.has(record)) meta.delete(record)
  return next
}

/** The stored reports with their snapshots back in place; those that this window knows already aren't read again. */
export async function withSnapshots(meta: IDBObjectStore, stored: unknown, earlier: Reports): Promise<unknown> {
  if (!Array.isArray(stored)) return stored
  const known = new Map(earlier?.map((report) => [records.get(report), report.snapshot]))
  const join = async ({ snapshotRecord, ...report }: StoredReport) => {
    if (snapshotRecord === undefined) return report
    const snapshot = known.get(snapshotRecord) ?? (await readSnapshot(meta, snapshotRecord))
    const joined = { ...report, snapshot }
    records.set(joined, snapshotRecord)
    return joined
  }
  // One after the other: all at once, years of them would leave the page no turn to answer anybody.
  const joined: unknown[] = []
  for (const report of stored as readonly StoredReport[]) joined.push(await join(report))
  return joined
}

async function readSnapshot(meta: IDBObjectStore, record: string): Promise<string> {
  const { snapshot } = (await idbRequest<{ snapshot?: string } | undefined>(meta.get(record))) ?? {}
  return snapshot ?? ''
}

/** The text of one ended session of a campaign that isn't open, without the others. */
export async function readSnapshotIn(
  database: string,
  isWanted: (report: StoredReport) => boolean,
): Promise<string | undefined> {
  return withCampaignDb(database, async (db) => {
    const meta = db.transaction('meta', 'readonly').objectStore('meta')
    const reports = await idbRequest<{ value?: readonly StoredReport[] } | undefined>(meta.get('journal:reports'))
    const { snapshot, snapshotRecord } = reports?.value?.find(isWanted) ?? {}
    return snapshotRecord === undefined ? snapshot : readSnapshot(meta, snapshotRecord)
  })
}
