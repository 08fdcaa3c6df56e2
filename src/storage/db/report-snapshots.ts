import { deepFreeze } from '#model/base/frozen.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Journal } from '#model/records/journal/journal.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import {
  extractOf,
  keptElsewhere,
  noExtract,
  recordOfText,
  type SessionExtract,
  textRecordMark,
} from '#model/rules/journal/deferred-report.ts'
import { extractSession } from '#model/rules/journal/extract-session.ts'
import { type reportShortener, wholeReports } from '#model/rules/journal/shortened-reports.ts'
import { findQuestReceipts, receiptKey, type ReceiptLink } from '#model/rules/quests/quest-receipt.ts'
import { randomId } from '#contract/cryptography.ts'
import { readMeta, withCampaignDb } from './campaign-db.ts'
import { idbRequest } from './idb.ts'
import { readRecord } from './read-text.ts'
import { SessionTexts } from './session-texts.ts'

/**
 * Every ended session leaves a report with the whole campaign in it as text, and years of play leave a hundred of them.
 * Each text has a record of its own, which never changes and which nothing reads until somebody asks for it: the list of
 * reports only names it, with the little that the campaign still needs of it. Lists of older versions still hold their
 * texts, or lack what is needed of them; the next change makes them whole.
 */
export type StoredReport = Omit<CampaignReport, 'snapshot'> & {
  snapshot?: string
  snapshotRecord?: string
  extract?: SessionExtract
}

type Reports = readonly CampaignReport[] | undefined

/**
 * The reports as they are to be stored, after the texts of new ones were stored and those of removed ones deleted.
 * `stored` are those that the database holds; `links` are those of all quests.
 */
export async function withoutSnapshots(
  meta: IDBObjectStore,
  stored: readonly StoredReport[],
  { before = [], after = [], links }: { before: Reports; after: Reports; links: readonly ReceiptLink[] },
): Promise<StoredReport[]> {
  const earlier = new Map(before.map((report) => [report.id, report.snapshot]))
  const byId = new Map(stored.map((report) => [report.id, report]))
  const held = new Set(stored.map(({ snapshotRecord }) => snapshotRecord))
  const texts = await SessionTexts.open(meta)
  // One after the other: the texts of a backup are more than a page can hold at once.
  const next: StoredReport[] = []
  const toStore = async (report: CampaignReport): Promise<StoredReport> => {
    const { snapshot, ...rest } = report
    const record = recordOfText(report)
    if (record !== undefined) {
      // Another window may have let go of it meanwhile: then only the room has it.
      if (!held.has(record)) return { ...rest, snapshot: '', deferred: true }
      return { ...rest, snapshotRecord: record, extract: extractOf(report) ?? noExtract }
    }
    if (!snapshot.startsWith('{')) return { ...rest, snapshot }
    const { snapshotRecord, extract } = (earlier.get(report.id) === snapshot && byId.get(report.id)) || {}
    if (snapshotRecord !== undefined && extract) return { ...rest, snapshotRecord, extract }
    const added = textRecordMark + randomId()
    await texts.put(added, snapshot, next.at(-1)?.snapshotRecord)
    return { ...rest, snapshotRecord: added, extract: search(snapshot, links) }
  }
  for (const report of wholeReports(after)) next.push(await toStore(report))
  const used = new Set(next.flatMap(({ snapshotRecord }) => snapshotRecord ?? []))
  for (const record of held) if (record !== undefined && !used.has(record)) meta.delete(record)
  await texts.keepOnly([...used])
  return next
}

/** The stored reports as the campaign has them: their texts stay where they are. */
export async function namedReports(meta: IDBObjectStore, stored: unknown): Promise<unknown> {
  if (!Array.isArray(stored)) return stored
  const name = async ({ snapshotRecord, extract, ...report }: StoredReport) => {
    if (snapshotRecord === undefined) return report
    const named = keptElsewhere({ ...report, snapshot: '' }, snapshotRecord, extract ?? noExtract)
    const { deferred, awaited, error } = report
    const isHere = extract !== undefined || !(deferred || awaited || error !== undefined)
    if (isHere) return named
    // Older versions have a record with an empty text for what isn't on this device.
    const snapshot = await readRecord(meta, snapshotRecord)
    return snapshot.startsWith('{') ? named : { ...report, snapshot }
  }
  const named: unknown[] = []
  for (const report of stored as readonly StoredReport[]) named.push(await name(report))
  return named
}

/** A text of the open campaign. */
export async function readText(record: string): Promise<string> {
  return readRecord(await readMeta(), record)
}

/** The report with its text, from the open campaign or within a transaction. */
export async function wholeReport(report: CampaignReport, within?: IDBObjectStore): Promise<CampaignReport> {
  const record = recordOfText(report)
  if (record === undefined) return report
  return { ...report, snapshot: await (within ? readRecord(within, record) : readText(record)) }
}

/** The campaign with the texts of all its ended sessions; a backup shortens them. */
export async function withTexts(
  table: CampaignTable,
  within?: IDBObjectStore,
  told: ReturnType<typeof reportShortener> = (report) => report,
): Promise<CampaignTable> {
  const { reports } = table.journal
  if (!reports) return table
  const whole: CampaignReport[] = []
  for (const report of reports) whole.push(told(await wholeReport(report, within)))
  return deepFreeze({ ...table, journal: { ...table.journal, reports: whole } })
}

/**
 * The campaign with what its ended sessions tell of these receipts. Their texts are searched once for each, and only for
 * those that are nowhere else.
 */
export async function withReceipts(
  meta: IDBObjectStore,
  table: CampaignTable,
  links: readonly ReceiptLink[] = linksOf(table.journal),
): Promise<CampaignTable> {
  const isUnread = (report: CampaignReport, wanted: readonly ReceiptLink[]) =>
    recordOfText(report) !== undefined &&
    wanted.some((link) => !extractOf(report)?.soughtReceipts?.includes(receiptKey(link)))
  const { reports } = table.journal
  if (!reports?.some((report) => isUnread(report, links))) return table
  const found = findQuestReceipts(table, links)
  const missing = links.filter((link) => !found.has(receiptKey(link)))
  if (!reports.some((report) => isUnread(report, missing))) return table
  const all = [...linksOf(table.journal), ...links]
  const read: CampaignReport[] = []
  // One after the other: all at once, years of them would leave the page no turn to answer anybody.
  for (const report of reports) {
    const record = isUnread(report, missing) ? recordOfText(report) : undefined
    read.push(record ? keptElsewhere(report, record, search(await readRecord(meta, record), all)) : report)
  }
  return deepFreeze({ ...table, journal: { ...table.journal, reports: read } })
}

export const linksOf = ({ quests }: Partial<Journal>): readonly ReceiptLink[] =>
  quests?.quests.flatMap(({ rewardLinks }) => rewardLinks) ?? []

function search(snapshot: string, links: readonly ReceiptLink[]): SessionExtract {
  const isNamed = links.some(({ id }) => snapshot.includes(JSON.stringify(id)))
  const { ledger, events } = isNamed ? extractSession(snapshot, links) : noExtract
  return { ...noExtract, ledger, events, soughtReceipts: [...new Set(links.map(receiptKey))] }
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
    return snapshotRecord === undefined ? snapshot : readRecord(meta, snapshotRecord)
  })
}
