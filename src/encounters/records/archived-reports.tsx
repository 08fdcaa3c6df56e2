/*
 * Lists the reports of ended sessions, newest first, with a search, a filter by availability, and
 * a reader for the one that was opened. What could be read of each archive comes from a hook as a
 * list in the same order as the reports, and is joined to them by place. Each entry then offers
 * reading and downloading, or a loader or an error where its archive isn't available. The whole
 * archive is read again only when a download asks for it.
 */
import { Download } from 'lucide-react'
import { useMemo, useState } from 'react'
import { toast } from '#platform/toasts.ts'
import { readArchive, useArchiveStates } from '#ledger/archives/use-archives.ts'
import { reportFailure } from '#ledger/run.ts'
import type { ViewerIdentity } from '#ledger/use-viewer-identity.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import type { ArchiveSummary } from '#model/view/history/archive-reading.ts'
import { formatMoment, momentWords } from '#platform/format-moment.ts'
import { matcher } from '#model/base/search.ts'
import { ArchivedSessionLoader } from '#shell/history/archived-session-loader.tsx'
import { downloadSessionReport, SessionReportReader } from '#shell/history/session-report-reader.tsx'
import { Button } from '#ui/controls/button.tsx'
import { SearchField } from '#ui/controls/search-field.tsx'
import { Select } from '#ui/controls/select.tsx'
import { FilterLine } from '#ui/lists/filter-line.tsx'
import { FoundCount } from '#ui/lists/found-count.tsx'
import { LongList } from '#ui/lists/long-list.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'

/**
 * 'recovery' takes in whatever was read as not available, be it deferred or broken.
 */
type Availability = 'all' | 'readable' | 'recovery'

interface ArchivedReportsProps {
  reports: readonly CampaignReport[]
  seat: ViewerIdentity
}

/** The campaign as each ended session left it. */
export function ArchivedReports({ reports, seat }: ArchivedReportsProps) {
  const [query, setQuery] = useState('')
  const [availability, setAvailability] = useState<Availability>('all')
  // The report itself is kept, not just its id, so the reader still has something to show if the
  // report leaves the list.
  const [opened, setOpened] = useState<CampaignReport>()
  // toSorted makes a copy, as the list given is read-only. The memo hands the same array to the
  // archive hook until the reports change.
  const newestFirst = useMemo(() => reports.toSorted((a, b) => b.at - a.at), [reports])
  const states = useArchiveStates(newestFirst)
  // Stands below the hooks, which have to run in the same order even when there is nothing to
  // list.
  if (reports.length === 0) return <p className="hint">No archived session reports yet.</p>
  const match = matcher(query)
  // Each report takes its state by place before anything is filtered; afterwards the places would
  // no longer agree. A report still being read has no state, which equals neither true nor false,
  // so it shows under 'all' alone.
  const shown = newestFirst
    .map((report, place) => ({ report, state: states[place] }))
    .filter(({ report: { name, at } }) => match(name, momentWords(at)))
    .filter(({ state }) => availability === 'all' || state?.available === (availability === 'readable'))
  // Counted over all reports, not just those found. While it is above zero, the words that nothing
  // matches are held back, since a report may still turn out to fit.
  const unread = states.filter((state) => !state).length
  return (
    <>
      <p className="small hint">Recorded before active logs are cleared.</p>
      <FilterLine
        search={
          <SearchField
            label="Search archived session reports"
            placeholder="Search reports or dates"
            value={query}
            onChange={setQuery}
          />
        }
      >
        <Select
          aria-label="Report availability"
          options={{ all: 'All reports', readable: 'Readable', recovery: 'Needs recovery' }}
          value={availability}
          onChange={setAvailability}
        />
      </FilterLine>
      <p className="small hint">
        <FoundCount>
          {shown.length} of {countOf(reports.length, 'report')}.
        </FoundCount>{' '}
        Filters do not remove saved records.
        {availability !== 'all' && unread > 0 && ` ${countOf(unread, 'is', 'are')} still being read.`}
      </p>
      {shown.length === 0 && unread === 0 && (
        <p className="hint py-3">No reports match. Clear the search or choose All reports.</p>
      )}
      <LongList items={shown} keyOf={({ report }) => report.id} rowHeight={73} label="Archived session reports">
        {({ report, state }) => (
          <ArchivedReportEntry report={report} result={state} seat={seat} onRead={() => setOpened(report)} />
        )}
      </LongList>
      {opened && (
        <SessionReportReader
          // A report that was loaded meanwhile is another record.
          report={reports.find(({ id }) => id === opened.id) ?? opened}
          seat={seat}
          open
          onOpenChange={() => setOpened(undefined)}
        />
      )}
    </>
  )
}

interface EntryProps {
  report: CampaignReport
  /** Undefined while it is being read. */
  result: ArchiveSummary | undefined
  seat: ViewerIdentity
  onRead: () => void
}

function ArchivedReportEntry({ report, result, seat, onRead }: EntryProps) {
  const { id, name, at } = report
  // A deferred archive gets a loader in place of an error line, and can't be opened until it is
  // there. While the result is undefined this is false, so neither of the two shows.
  const isOnline = result?.available === false && result.deferred
  // The list has only a summary, so the snapshot is read on the click. An archive that can't be
  // read is told in a toast; whatever is thrown goes to reportFailure, which this is handed to.
  async function download() {
    const reading = await readArchive(report, seat)
    if (reading.available) await downloadSessionReport(report, reading.snapshot)
    else toast.error(reading.error)
  }
  return (
    <div className="records-report">
      <div>
        <p className="font-semibold">{name}</p>
        <p className="small hint">{formatMoment(at)}</p>
      </div>
      {isOnline && <ArchivedSessionLoader id={id} name={name} />}
      {result?.available === false && !isOnline && <ErrorLine>{result.error}</ErrorLine>}
      <div className="records-report-acts">
        <Button variant="secondary" disabled={isOnline} onClick={onRead}>
          Read session report
        </Button>
        <Button
          variant="ghost"
          className="as-icon"
          disabled={result?.available === false}
          onClick={() => void reportFailure(download)}
        >
          <Download className="ico" aria-hidden />
          <span>Download session report</span>
        </Button>
      </div>
    </div>
  )
}
