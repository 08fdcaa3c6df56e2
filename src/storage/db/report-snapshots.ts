import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import { idbRequest } from './idb.ts'

/**
 * Every ended session leaves a report with the whole campaign in it. Inside the list of reports, a year of them would be
 * written again with every new one: each snapshot has a record of its own instead, which never changes, and the list as
 * it is stored only names it. Lists of older versions still hold their snapshots; the next change moves them out.
 */
type StoredReport = Omit<CampaignReport, 'snapshot'> & { snapshot?: string; snapshotRecord?: string }

type Reports = readonly CampaignReport[] | undefined

/** The record in which the database holds a report's snapshot. */
const records = new WeakMap<CampaignReport, string>()

/** The reports as they are to be stored, after the snapshots of new ones were stored and those of removed ones deleted. */
export function withoutSnapshots(meta: IDBObjectStore, before: Reports = [], after: Reports = []): StoredReport[] {
  const earlier = new Map(before.map((report) => [report.id, report]))
  const unused = new Set(before.flatMap((report) => records.get(report) ?? []))
  const named = new Map<CampaignReport, string>()
  const stored = after.map((report): StoredReport => {
    const { snapshot, ...rest } = report
    const old = earlier.get(report.id)
    let record = old?.snapshot === snapshot ? records.get(old) : undefined
    if (record === undefined) {
      record = `report-snapshot:${crypto.randomUUID()}`
      meta.put({ id: record, snapshot })
    }
    unused.delete(record)
    named.set(report, record)
    return { ...rest, snapshotRecord: record }
  })
  // Not before it is written: after an undone change, the next one would take the snapshot for stored.
  meta.transaction.addEventListener('complete', () => {
    for (const [report, record] of named) records.set(report, record)
  })
  for (const record of unused) meta.delete(record)
  return stored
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
  return Promise.all(stored.map(join))
}

async function readSnapshot(meta: IDBObjectStore, record: string): Promise<string> {
  const { snapshot } = (await idbRequest<{ snapshot?: string } | undefined>(meta.get(record))) ?? {}
  return snapshot ?? ''
}
