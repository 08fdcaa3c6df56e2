import { addDays } from 'date-fns/addDays'
import type { AccountReport } from '#contract/accounts/reports-operations.ts'
import { matcher } from '#model/base/search.ts'

export interface ReportFilter {
  search: string
  /** A room's code, or "all". */
  campaign: string
  /** Days as a date field gives them; anything else sets no bound. */
  after: string
  before: string
}

export const noReportFilter: ReportFilter = { search: '', campaign: 'all', after: '', before: '' }

export function filterArchivedReports<Report extends Pick<AccountReport, 'code' | 'campaign' | 'name' | 'at'>>(
  reports: readonly Report[],
  { search, campaign, after, before }: ReportFilter,
): Report[] {
  const match = matcher(search)
  const from = startOfDay(after)?.getTime() ?? -Infinity
  const last = startOfDay(before)
  const end = last ? addDays(last, 1).getTime() : Infinity
  return reports.filter(
    ({ code, campaign: title, name, at }) =>
      (campaign === 'all' || campaign === code) && match(title, name, code) > 0 && at >= from && at < end,
  )
}

/** Midnight on this device; undefined for what is no day. */
function startOfDay(text: string): Date | undefined {
  const [, year, month, day] = /^(\d{4})-(\d\d)-(\d\d)$/.exec(text) ?? []
  const date = new Date(Number(year), Number(month) - 1, Number(day))
  return date.getMonth() === Number(month) - 1 && date.getDate() === Number(day) ? date : undefined
}
