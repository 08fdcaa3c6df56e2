/*
 * Builds a daily report for tests in which the sections hold something to draw, including awkward
 * cases such as shortened sections and a reference to an entry that isn't there. Entries and times
 * hang on one fixed day, so results don't depend on the clock. A test passes only the fields it
 * wants to differ.
 */
import type { DailyMonitorReport, MonitoringEntry } from '#contract/accounts/monitor-journal.ts'

/**
 * Month 11 is December. This is midnight in UTC, which is already 01:00 in the report's own time
 * zone, Berlin.
 */
const dayStart = Date.UTC(2026, 11, 23)

/**
 * The sequence is also the number of minutes after dayStart: entry 2 is observed at 00:02 UTC.
 * Both times are equal, so an entry is collected without delay.
 */
const entry = (id: string, sequence: number, source: string): MonitoringEntry => ({
  id,
  sequence,
  source,
  observedAt: dayStart + sequence * 60_000,
  collectedAt: dayStart + sequence * 60_000,
  summary: `Entry ${sequence} of ${source}.`,
  evidence: [],
})

/** A day with something in each section. */
export function fullReport(fields: Partial<DailyMonitorReport> = {}): DailyMonitorReport {
  // The given fields come last and replace whole sections, without merging: passing coverage drops
  // both entries below. The report is generated 30 hours after dayStart, so at 06:00 UTC on the
  // next day, and its refresh stops 10 hours later. Of the entries referred to, only e1 and e2 are
  // in evidence; e7 and e99 lead nowhere. The task's 93,789,000 ms make 26 hours, 3 minutes and 9
  // seconds.
  return {
    id: 'report-23',
    day: '2026-12-23',
    timezone: 'Europe/Berlin',
    summary: 'The database was slow for half an hour.',
    generatedAt: dayStart + 30 * 3_600_000,
    refreshStopped: { at: dayStart + 40 * 3_600_000, attempts: 5, error: 'The day could not be read.' },
    summarized: { note: 'Shortened.', sections: { evidence: { shown: 2, total: 9 }, gaps: { shown: 1, total: 4 } } },
    recommendations: ['Look at the slow queries.'],
    gaps: ['Tavern feed: nothing between 10:00 and 12:00.'],
    unresolved: [
      {
        component: 'Disk',
        color: 'red',
        coverageLimit: false,
        state: 'failure',
        symptom: 'Half a gigabyte is left.',
        action: 'Make room.',
        latestCheckAt: dayStart,
        entryId: 'e7',
      },
    ],
    cloudflareUsage: { available: 0, readings: 24, lines: [] },
    trends: [
      {
        scheduledAt: dayStart,
        comparisons: [
          {
            key: 'accounts',
            label: 'Accounts',
            previous: 1,
            current: 2,
            change: 1,
            percent: 100,
            kind: 'total',
            unit: 'accounts',
          },
        ],
      },
    ],
    development: [
      {
        task: {
          id: 'map-light',
          title: 'Light on maps',
          state: 'testing',
          phase: 'Browser tests',
          progress: '',
          objective: 'Players see what their torches reach.',
          totalElapsedMs: 93_789_000,
          links: [],
        },
      },
    ],
    retiredLogs: [{ id: 'old-feed', name: 'Old feed', retiredAt: dayStart }],
    coverage: [
      { id: 'recovery', name: 'Recovery', entries: 0, gap: '', mode: 'event', retiredSpans: [] },
      {
        id: 'monitoring',
        name: 'Monitoring',
        entries: 48,
        gap: '',
        mode: 'external',
        retiredSpans: [{ retiredAt: dayStart }],
      },
    ],
    evidence: [entry('e1', 1, 'diagnostics'), entry('e2', 2, 'development')],
    correlations: [{ entry: 'e1', related: ['e2', 'e99'], statement: 'The fault came after a deployment.' }],
    ...fields,
  }
}
