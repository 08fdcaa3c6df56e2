import type { CampaignTable } from '../../records/campaign-table.ts'
import type { CampaignReport } from '../../records/journal/campaign-report.ts'
import type { Reader } from './archived-report.ts'

/*
 * A seat's report is made when somebody reads it, and takes up to half a second. This tells what it is made from, so that
 * a page can leave the making to a worker; touching its text would make it on the page.
 */

/** All that it takes to make a seat's report, wherever that is done. */
export interface ArchiveSource {
  report: CampaignReport
  reader: Reader
  /** The items of which players know by now what they are. */
  knownItems: string[]
}

export interface ArchiveContent {
  /** Absent where the text doesn't read. */
  table?: CampaignTable
  error: string | undefined
}

export interface ShownReport {
  source: () => ArchiveSource
  read: () => ArchiveContent
}

const shownReports = new WeakMap<CampaignReport, ShownReport>()

export function rememberShown(report: CampaignReport, shown: ShownReport): void {
  shownReports.set(report, shown)
}

/** Whether a report is made only when somebody reads it. */
export const isMadeLate = (report: CampaignReport) => shownReports.has(report)

/** What a seat's report is made from; undefined for one that is read as it is stored. */
export const archiveSource = (report: CampaignReport) => shownReports.get(report)?.source()

/** The archived campaign in a seat's report, without the way over its text. */
export const archiveContent = (report: CampaignReport) => shownReports.get(report)?.read()
