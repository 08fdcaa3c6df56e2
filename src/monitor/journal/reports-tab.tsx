/*
 * Shows the daily reports held in the journal and lets the owner make, retry, save and page
 * through them. Requests go through the journal's `run`, which rests the buttons meanwhile and
 * shows a failure. The answer is merged into the kept list with `keep`, so the screen changes
 * without reading the tab again. Making or retrying a report also calls `refresh`; paging does
 * not.
 */
import { accountRequest } from '#rooms/account-service/account-request.ts'
import { Button } from '#ui/controls/button.tsx'
import { DailyReport } from './daily-report.tsx'
import { type Journal, saveMonitorJson } from './use-journal.ts'

/** How many reports the server gives at once: after fewer, there are no older ones. */
const pageLength = 31

export function ReportsTab({ journal }: { journal: Journal }) {
  const { kept, keep, isBusy, run, refresh } = journal
  const { reports } = kept

  async function generate() {
    const report = await accountRequest('owner/monitor/report', {})
    // Starts from the latest list, since it may have changed during the request. A report that
    // comes back with a known id moves to the front instead of appearing twice under one React
    // key.
    keep((last) => ({ reports: [report, ...last.reports.filter(({ id }) => id !== report.id)] }))
    refresh()
  }

  async function loadOlder() {
    // The last report kept marks where the next page begins, so older pages must be appended, not
    // put in front.
    const older = await accountRequest(`owner/monitor/reports?before=${reports.at(-1)?.day ?? ''}`)
    keep((last) => ({ reports: [...last.reports, ...older.reports] }))
  }

  return (
    <section id="monitor-reports" className="monitor-tab" aria-labelledby="monitor-reports-title">
      <h3 id="monitor-reports-title" className="subheading">
        Daily reports
      </h3>
      <p className="hint">
        Calendar-day reports include every registered log. Missing sources remain visible. The schedule is configured
        below.
      </p>
      <Button variant="secondary" disabled={isBusy} onClick={() => void run(generate)}>
        Generate previous day
      </Button>
      <div>
        {reports.map((report) => (
          <DailyReport
            key={report.id}
            report={report}
            isBusy={isBusy}
            onRetry={() =>
              void run(async () => {
                const { id, day, timezone } = report
                const fresh = await accountRequest('owner/monitor/report', { day, timezone })
                // Replaces the report where it stands, matched by the id that was retried, so the
                // order stays as it was.
                keep((last) => ({ reports: last.reports.map((one) => (one.id === id ? fresh : one)) }))
                refresh()
              })
            }
            onExport={() => void run(() => saveMonitorJson(`coinreckon-report-${report.day}.json`, report))}
          />
        ))}
      </div>
      <Button variant="secondary" disabled={isBusy || reports.length < pageLength} onClick={() => void run(loadOlder)}>
        Load older reports
      </Button>
    </section>
  )
}
