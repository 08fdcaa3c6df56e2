import { deepFreeze } from '../../base/frozen.ts'
import { remembered } from '../../base/remembered.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { CampaignReport } from '../../records/journal/campaign-report.ts'

/** How the snapshot of a report begins that is kept online and hasn't been fetched. */
export const deferredReportMark = '\u0000coinreckon-deferred-report:'

/** The name of a record in which a device keeps such a text begins like this; a room has other places. */
export const textRecordMark = 'report-snapshot:'

/** Whether a report is kept online, and isn't on this device yet. */
export function isDeferredReport(report: CampaignReport): boolean {
  const { snapshot, deferred } = report
  if (snapshot.startsWith(deferredReportMark)) return recordOfText(report) === undefined
  return deferred === true && snapshot === ''
}

/**
 * What stays known of an ended session whose text is kept elsewhere. A room has a hundred of them, each as large as the
 * campaign itself, and asks most of them no more than this.
 */
export interface SessionExtract {
  /** What quests show of it. */
  ledger: CampaignTable['ledger']
  events: CampaignTable['journal']['events']
  /** The lines that belong to market trades, which no hand may change alone. */
  tradeLineIds: readonly string[]
  /** The items that nobody had identified by then. */
  unidentifiedIds: readonly string[]
  /** On a device, the receipts that its text was searched for, by their keys. */
  soughtReceipts?: readonly string[]
}

export const noExtract: SessionExtract = { ledger: [], events: [], tradeLineIds: [], unidentifiedIds: [] }

/** The report without its text: only where that is kept, and what the campaign still needs of it. */
export function keptElsewhere(report: CampaignReport, place: string, extract: SessionExtract): CampaignReport {
  return { ...report, snapshot: `${deferredReportMark}${place} ${JSON.stringify(extract)}` }
}

/** Where the text of a report is kept; undefined when the report has it. */
export function placeOfText({ snapshot }: CampaignReport): string | undefined {
  if (!snapshot.startsWith(deferredReportMark)) return undefined
  return snapshot.slice(deferredReportMark.length).split(' ', 1)[0]
}

/** The record in which this device keeps the text of a report; undefined when it is in the report, or elsewhere. */
export function recordOfText(report: CampaignReport): string | undefined {
  const place = placeOfText(report)
  return place?.startsWith(textRecordMark) ? place : undefined
}

/** What is known of a report that isn't here; undefined when the report has its text. */
export const extractOf = remembered((report: CampaignReport): SessionExtract | undefined => {
  const place = placeOfText(report)
  if (place === undefined) return isDeferredReport(report) ? noExtract : undefined
  return deepFreeze(JSON.parse(report.snapshot.slice(deferredReportMark.length + place.length)) as SessionExtract)
})
