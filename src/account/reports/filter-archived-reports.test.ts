/*
 * Checks the archive filter on four reports placed around the edges of two days. Each row gives
 * some filter fields, laid over the neutral filter, and the ids that should remain in their
 * original order.
 */
import { expect, test } from 'vitest'
import { filterArchivedReports, noReportFilter, type ReportFilter } from './filter-archived-reports.ts'

/**
 * Dates are built in local time, as the filter's day bounds are, so the expectations hold in any
 * time zone.
 */
const report = (id: string, at: Date, fields = {}) => ({
  id,
  at: at.getTime(),
  code: 'AAAA',
  campaign: 'Falkson',
  name: 'The toll',
  ...fields,
})
const reports = [
  report('eve', new Date(2026, 2, 28, 23, 59)),
  // In much of Europe, this day has 23 hours.
  report('dawn', new Date(2026, 2, 29)),
  report('dusk', new Date(2026, 2, 29, 23, 59), { code: 'BBBB', campaign: 'Saltmarsh' }),
  report('next', new Date(2026, 2, 30), { name: 'The Gull' }),
]

// In the last row neither text is a day: one has a single-digit month, and 30 February rolls over
// into March. Neither sets a bound, so all four remain.
test.each<[Partial<ReportFilter>, string[]]>([
  [{ search: '  ' }, ['eve', 'dawn', 'dusk', 'next']],
  [{ search: ' GULL ' }, ['next']],
  [{ search: 'bbbb' }, ['dusk']],
  [{ search: 'falkson the toll' }, ['eve', 'dawn']],
  [{ campaign: 'BBBB' }, ['dusk']],
  [{ after: '2026-03-29' }, ['dawn', 'dusk', 'next']],
  [{ before: '2026-03-29' }, ['eve', 'dawn', 'dusk']],
  [{ after: '2026-03-29', before: '2026-03-29' }, ['dawn', 'dusk']],
  [{ after: '2026-3-30', before: '2026-02-30' }, ['eve', 'dawn', 'dusk', 'next']],
])('%j', (filter, ids) => {
  expect(filterArchivedReports(reports, { ...noReportFilter, ...filter }).map(({ id }) => id)).toEqual(ids)
})
