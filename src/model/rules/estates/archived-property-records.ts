import type { CampaignReport } from '../../records/journal/campaign-report.ts'
import { isDeferredReport } from '../journal/deferred-report.ts'
import { parseForFigures } from '../journal/parse-for-figures.ts'
import { type PropertyRecord, propertyRecords } from './property-records.ts'

/** What an ended session tells of properties; a text where it can't: it is kept online, or doesn't read. */
type ArchivedPropertyRecords = readonly PropertyRecord[] | 'online' | 'unreadable'

/** Of the whole campaign that a session left behind, only these lines stay in memory. */
const known = new WeakMap<CampaignReport, ArchivedPropertyRecords>()

export const knownPropertyRecords = (report: CampaignReport) => known.get(report)

export const arePropertyRecordsRead = (report: CampaignReport) => known.has(report)

/** Takes over what was read elsewhere. */
export function rememberPropertyRecords(report: CampaignReport, records: ArchivedPropertyRecords): void {
  known.set(report, records)
}

export function archivedPropertyRecords(report: CampaignReport): ArchivedPropertyRecords {
  if (isDeferredReport(report)) return 'online'
  if (report.error !== undefined) return 'unreadable'
  try {
    const { ledger, journal } = parseForFigures(report.snapshot).table
    return propertyRecords(ledger, journal.finance?.rules ?? [])
  } catch {
    return 'unreadable'
  }
}
