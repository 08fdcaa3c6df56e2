import type { CampaignReport } from '../../records/journal/campaign-report.ts'

/** How the snapshot of a report begins that is kept online and hasn't been fetched. */
export const deferredReportMark = '\u0000coinreckon-deferred-report:'

/** Whether a report is kept online, and isn't on this device yet. */
export function isDeferredReport({ snapshot, deferred }: CampaignReport): boolean {
  return snapshot.startsWith(deferredReportMark) || (deferred === true && snapshot === '')
}
