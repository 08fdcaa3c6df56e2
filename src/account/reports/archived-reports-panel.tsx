/*
 * Shows the archived sessions as a filterable list and fetches the contents of one only when
 * somebody reads or downloads it. The whole list is loaded first, page by page, and filtered on
 * the client. Reading goes through an abortable request and opens the reader with both the table
 * and its JSON text; a download from the reader reuses that table, while one from a row fetches
 * its own. Entries whose contents turn out to be missing are remembered by key until the next
 * refresh, and their buttons stay disabled.
 */
import { Download } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { toast } from '#platform/toasts.ts'
import type { AccountReport } from '#contract/accounts/reports-operations.ts'
import { breathe } from '#contract/breathe.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import { unreadableArchive } from '#model/view/history/archive-reading.ts'
import { failureText } from '#platform/failure-text.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { jsonBlob } from '#platform/json-blob.ts'
import { downloadJson } from '#platform/save-file.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import { SessionReportReader } from '#shell/history/session-report-reader.tsx'
import { useAnswer } from '#shell/use-answer.ts'
import { Button } from '#ui/controls/button.tsx'
import { LongList } from '#ui/lists/long-list.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { Outcome } from '#ui/messages/outcome.tsx'
import { useKeptFocus } from '#ui/use-kept-focus.ts'
import { withArchivedMapAssets } from '../copies/archived-media.ts'
import { filterArchivedReports, noReportFilter } from './filter-archived-reports.ts'
import { ReportFilters } from './report-filters.tsx'
import './archived-reports.css'

/** All of them, the newest first; nearly always it is one page. */
async function readList(signal: AbortSignal): Promise<{ reports: AccountReport[] }> {
  // The first request carries no cursor; a reply without next ends the list. The signal goes along
  // with each page, so an abort also stops a load that is halfway through.
  let { reports, next } = await accountRequest('records', undefined, signal)
  while (next !== undefined) {
    const page = await accountRequest(`records?after=${next}`, undefined, signal)
    // Sorts again after each page, so pages may overlap in time: entries at 9 and 4 followed by a
    // page with 7 become 9, 7, 4. A single page never gets here and keeps the order of the reply.
    reports = [...reports, ...page.reports].toSorted((a, b) => b.at - a.at)
    next = page.next
  }
  return { reports }
}

/** Ids count within one campaign. */
const keyOf = ({ code, id }: Pick<AccountReport, 'code' | 'id'>) => `${code} ${id}`

/**
 * The report carries the contents as JSON text for the reader, while table keeps the same contents
 * as an object, so that a download from the reader needs no second request.
 */
interface OpenReport {
  report: CampaignReport
  entry: AccountReport
  table: CampaignTable
}

/** The ended sessions that the account was there for. */
export function ArchivedReportsPanel() {
  const {
    answer,
    isLoading,
    error: loadFault,
    reload,
  } = useAnswer(readList, { fallback: 'Unable to load archived reports.' })
  const [filter, setFilter] = useState(noReportFilter)
  const [opened, setOpened] = useState<OpenReport>()
  const [fault, setFault] = useState('')
  const [isExporting, setExporting] = useState(false)
  const [fetching, setFetching] = useState('')
  /** Lists come without contents: only whoever opens one finds out that it doesn't read. */
  const [unreadable, setUnreadable] = useState<ReadonlySet<string>>(new Set())
  const keepFocus = useKeptFocus(isExporting)
  // Belongs to the latest read only. It is a ref because replacing the controller should not cause
  // a render.
  const reading = useRef<AbortController>(undefined)
  // The ref is looked up when the panel unmounts, not when the effect runs, so this aborts
  // whichever read is the latest by then.
  useEffect(() => () => reading.current?.abort(), [])

  const reports = answer?.reports ?? []
  const shown = filterArchivedReports(reports, filter)
  // A failed list load takes precedence over a failed read or download; both share one line.
  const error = loadFault || fault

  /** Undefined for one that doesn't read. */
  async function fetchTable(entry: AccountReport, signal?: AbortSignal): Promise<CampaignTable | undefined> {
    const { code, id } = entry
    const query = new URLSearchParams({ code, id })
    // The reply has the same shape as the list, so the one report is its first element. An empty
    // reply leaves found undefined and counts as unreadable.
    const [found] = (await accountRequest(`records?${query.toString()}`, undefined, signal)).reports
    // What is done with it is work enough for another moment.
    await breathe()
    // Builds a new set, because React ignores an update that returns the same object. The updater
    // form keeps both marks when a read and a download finish close together.
    if (!found?.snapshot) setUnreadable((before) => new Set([...before, keyOf(entry)]))
    return found?.snapshot
  }

  async function read(entry: AccountReport) {
    // Only one read is live at a time: starting another cancels the one before. Each call keeps
    // its own signal in a const, so it can still tell that it was replaced after the ref holds a
    // newer controller.
    reading.current?.abort()
    reading.current = new AbortController()
    const { signal } = reading.current
    setFault('')
    setFetching(keyOf(entry))
    try {
      const table = await fetchTable(entry, signal)
      // Written at a stretch, it would hold up the page.
      const snapshot = table && (await (await jsonBlob(table)).text())
      const { id, name, at } = entry
      // Checked again here because turning the table into text takes time and does not listen to
      // the signal. Without it, a report that was given up could open over the newer one. With no
      // table nothing opens, and the row shows the error instead.
      if (table && snapshot && !signal.aborted) setOpened({ entry, table, report: { id, name, at, snapshot } })
    } catch (failure) {
      if (!signal.aborted) setFault(failureText(failure, unreadableArchive.error))
    }
    // A read that was replaced must leave this alone: if toll is aborted in favour of gull,
    // clearing the mark here would remove the loading line of gull.
    if (!signal.aborted) setFetching('')
  }

  // Takes the table from the reader if it is known, otherwise fetches it without a signal, so
  // neither a refresh nor another read cancels a download. A report that doesn't read writes no
  // file and raises no fault; fetchTable has marked its row by then.
  async function download(entry: AccountReport, known?: CampaignTable) {
    // Comes before the state change that disables the pressed button, while that button can still
    // have the focus.
    keepFocus()
    setExporting(true)
    setFault('')
    try {
      const { code, id } = entry
      const table = known ?? (await fetchTable(entry))
      if (table) await downloadJson(`coinreckon-session-${id}.json`, await withArchivedMapAssets(table, { code, id }))
    } catch (failure) {
      const text = failureText(
        failure,
        'The complete report could not be downloaded. The original archive is retained.',
      )
      setFault(text)
      // The reader covers the line that tells it.
      if (opened) toast.error(text)
    }
    // Reached after success and failure alike, since the catch above rethrows nothing.
    setExporting(false)
  }

  function refresh() {
    // An aborted read does not clear its own loading mark, so the next line has to do it.
    reading.current?.abort()
    setFetching('')
    setFault('')
    setOpened(undefined)
    // Forgets which reports did not read, so their buttons work again and each can be tried
    // afresh.
    setUnreadable(new Set())
    reload()
  }

  return (
    <section id="account-reports" className="ended">
      <div>
        <h2 className="heading">Archived session reports</h2>
        <p className="small hint">
          Reports remain available after leaving or dismissal. Campaign bans revoke report access.
        </p>
        <p className="small hint">These are archived records, separate from current play and campaign restores.</p>
      </div>
      <ReportFilters reports={reports} filter={filter} onFilter={setFilter} isLoading={isLoading} onRefresh={refresh} />
      {isLoading && <p role="status">Loading archived reports…</p>}
      <Outcome
        isBusy={isExporting || fetching !== ''}
        error={error && reports.length > 0 ? `${error} The reports below are from the last successful load.` : error}
      />
      {!isLoading && !error && reports.length === 0 && <p className="hint">No archived reports yet.</p>}
      {!isLoading && reports.length > 0 && (
        <p role="status" className="small hint">
          Showing {shown.length} of {countOf(reports.length, 'report')}.
        </p>
      )}
      {!isLoading && reports.length > 0 && shown.length === 0 && (
        <p className="hint">No reports match these filters. Clear filters to see your complete available history.</p>
      )}
      {shown.length > 0 && (
        <div className="border-t border-ruled">
          <LongList items={shown} keyOf={keyOf} rowHeight={69} label="Archived session reports">
            {(entry) => {
              // Uses the same key as fetchTable, code and id together, so a report with the same
              // id in another campaign is not marked along with it.
              const isUnreadable = unreadable.has(keyOf(entry))
              return (
                <div className="ended-report">
                  <div>
                    <p className="font-semibold wrap-anywhere">
                      {entry.campaign} · {entry.name}
                    </p>
                    <p className="small hint">
                      {formatMoment(entry.at)} · {entry.code}
                    </p>
                    {isUnreadable && <ErrorLine>{unreadableArchive.error}</ErrorLine>}
                    {fetching === keyOf(entry) && (
                      <p role="status" className="small">
                        Loading this report…
                      </p>
                    )}
                  </div>
                  <div className="flex flex-wrap gap-1">
                    <Button variant="secondary" disabled={isUnreadable} onClick={() => void read(entry)}>
                      Read report
                    </Button>
                    <Button variant="ghost" disabled={isUnreadable || isExporting} onClick={() => void download(entry)}>
                      <Download className="ico" aria-hidden />
                      Download report
                    </Button>
                  </div>
                </div>
              )
            }}
          </LongList>
        </div>
      )}
      {opened && (
        <SessionReportReader
          report={opened.report}
          open
          onOpenChange={() => setOpened(undefined)}
          onDownload={() => void download(opened.entry, opened.table)}
          exporting={isExporting}
        />
      )}
    </section>
  )
}
