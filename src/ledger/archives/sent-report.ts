import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import { isDeferredReport } from '#model/rules/journal/deferred-report.ts'
import { archiveSource, isMadeLate } from '#model/view/history/shown-reports.ts'
import type { SentReport } from './archive-answers.ts'

/** A report in a form that a worker can take. Touching a player's text would make it on the page. */
export const sentReport = (report: CampaignReport): SentReport => archiveSource(report) ?? report

/** Whether only its name is on this device. */
export const isOnline = (report: CampaignReport) => !isMadeLate(report) && isDeferredReport(report)
