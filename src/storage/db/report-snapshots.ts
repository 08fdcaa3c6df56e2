import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import type { Journal } from '#model/records/journal/journal.ts'
import { idbRequest } from './idb.ts'

/**
 * Every ended session leaves a report with the whole campaign in it. Inside the journal, a year of them would be written
 * again with every click: each snapshot has a record of its own instead, which never changes, and the journal as it is
 * stored only names it. Journals of older versions still hold their snapshots; the next change moves them out.
 */
type StoredReport = Omit<CampaignReport, 'snapshot'> & { snapshot?: string; snapshotRecord?: string }

/** The record in which the database holds a report's snapshot. */
const records = new WeakMap<CampaignReport, string>()

/** The journal as it is to be stored, after the snapshots of new reports were stored and those of removed ones deleted. */
export function withoutSnapshots(meta: IDBObjectStore, before: Journal, after: Journal): unknown {
  const { reports } = after
  if (reports === before.reports && !reports?.length) return after
  const earlier = new Map(before.reports?.map((report) => [report.id, report]))
  const unused = new Set(before.reports?.flatMap((report) => records.get(report) ?? []))
  const named = new Map<CampaignReport, string>()
  const stored = reports?.map((report): StoredReport => {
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
  return { ...after, reports: stored }
}

/** The stored journal with its snapshots back in place; those that this window knows already aren't read again. */
export async function withSnapshots(meta: IDBObjectStore, stored: unknown, earlier?: Journal): Promise<unknown> {
  const { reports } = (stored ?? {}) as { reports?: unknown }
  if (!Array.isArray(reports)) return stored
  const known = new Map(earlier?.reports?.map((report) => [records.get(report), report.snapshot]))
  const join = async ({ snapshotRecord, ...report }: StoredReport) => {
    if (snapshotRecord === undefined) return report
    const snapshot = known.get(snapshotRecord) ?? (await readSnapshot(meta, snapshotRecord))
    const joined = { ...report, snapshot }
    records.set(joined, snapshotRecord)
    return joined
  }
  return { ...(stored as object), reports: await Promise.all(reports.map(join)) }
}

async function readSnapshot(meta: IDBObjectStore, record: string): Promise<string> {
  const { snapshot } = (await idbRequest<{ snapshot?: string } | undefined>(meta.get(record))) ?? {}
  return snapshot ?? ''
}
