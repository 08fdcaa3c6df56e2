/*
 * Renders the monitoring journal: the latest scheduled entry, recent explanations and daily report
 * from the snapshot, then the messages and the open tab. `usePlace` takes the tab from the
 * address, and `useJournal` gets that tab and gives back the state the tabs share, including the
 * error and status shown above them. The task and registry tabs stay mounted once opened and are
 * merely hidden, while the others exist only as long as they are current.
 */
import { useLocation, useRouter } from '@tanstack/react-router'
import { memo, useEffect, useRef, useState } from 'react'
import type { OwnerMonitorSnapshot } from '#contract/accounts/monitor-snapshot.ts'
import { useChanged } from '#platform/use-changed.ts'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { MonitorLink } from '../monitor-link.tsx'
import { formatMonitorTime } from '../monitor-text.ts'
import { DiagnosticsTab } from './diagnostics-tab.tsx'
import { HistoryTab } from './history-tab.tsx'
import { MonitorJournalEntry } from './journal-entry.tsx'
import { type MonitorTab, monitorTabFromHash, monitorTabs } from './monitor-tab.ts'
import { RegistryTab } from './registry-tab.tsx'
import { ReportsTab } from './reports-tab.tsx'
import { TaskTab } from './task-tab.tsx'
import { useJournal } from './use-journal.ts'

interface MonitoringJournalProps {
  data: OwnerMonitorSnapshot
  /** Has the monitor read its snapshot anew. */
  refresh: () => void
  /**
   * Held by the parent; the checkbox shows it and asks for a change through `onCalm`.
   */
  isCalm: boolean
  onCalm: (isCalm: boolean) => void
}

/**
 * `Object.keys` is typed as plain strings, hence the cast. The links follow the order in which
 * `monitorTabs` lists its keys.
 */
const tabNames = Object.keys(monitorTabs) as MonitorTab[]

/** What was written down about the service, and where it is decided what will be. */
export const MonitoringJournal = memo(function MonitoringJournal(props: MonitoringJournalProps) {
  const { data, refresh, isCalm, onCalm } = props
  const { snapshotId, checkedAt, monitoring, recentEntries = [], dailyReport, developmentStatus, settings } = data
  const [{ tab, severity }, setPlace] = usePlace()
  const journal = useJournal(tab, settings, refresh)
  const { error, status } = journal
  // What is written in their forms stays while somebody looks something up in another tab.
  const [opened, setOpened] = useState<readonly MonitorTab[]>([])
  // Setting state while rendering makes React render again at once, and the `includes` check ends
  // that after one round. Tabs are only ever added: going from task to diagnostics leaves both in
  // the list, so the task form keeps its text.
  if (tab && !opened.includes(tab)) setOpened([...opened, tab])
  const messages = useRef<HTMLDivElement>(null)
  // Forms can be far below the messages, so a new one is brought into view. With `nearest` nothing
  // moves if it already shows.
  useEffect(() => {
    if (error || status) messages.current?.scrollIntoView({ block: 'nearest' })
  }, [error, status])
  return (
    <section className="monitor-journal" aria-label="Monitoring journal">
      <nav aria-label="Monitoring details" className="monitor-tabs">
        {tabNames.map((name) => (
          <MonitorLink key={name} place={`monitor-${name}`} isCurrent={name === tab}>
            {monitorTabs[name]}
          </MonitorLink>
        ))}
      </nav>
      <p className="small hint">
        Snapshot {snapshotId ?? 'unavailable'} · collected {formatMonitorTime(checkedAt)}. Android delivery can be
        delayed independently.
      </p>
      <CheckboxRow label="Reduce monitor motion" checked={isCalm} onChange={onCalm} />
      {monitoring && (
        <div>
          <h3 className="caps">Latest scheduled entry · {monitoring.outcome}</h3>
          <p>{monitoring.summary}</p>
          <p className="small hint">
            Scheduled {formatMonitorTime(monitoring.scheduledAt)} · collected{' '}
            {formatMonitorTime(monitoring.collectedAt)}
          </p>
        </div>
      )}
      {recentEntries.length > 0 && (
        <Disclosure variant="inline" summary="Recent monitoring explanations">
          {recentEntries.map((entry) => (
            <MonitorJournalEntry key={entry.id} entry={entry} />
          ))}
        </Disclosure>
      )}
      <div>
        <h3 className="caps">Latest daily report</h3>
        <p>
          {dailyReport?.summary ??
            'No daily report has been generated yet. Backend collection continues independently of this screen.'}
        </p>
        {dailyReport && (
          <p className="small hint">
            {dailyReport.timezone} · generated {formatMonitorTime(dailyReport.generatedAt)}
          </p>
        )}
      </div>
      <div ref={messages} className="monitor-messages">
        <ErrorLine>{error}</ErrorLine>
        <p role="status" className="small empty:hidden">
          {status}
        </p>
      </div>
      {tab === 'history' && <HistoryTab journal={journal} />}
      {tab === 'reports' && <ReportsTab journal={journal} />}
      {opened.includes('task') && (
        <div hidden={tab !== 'task'}>
          <TaskTab journal={journal} status={developmentStatus} />
        </div>
      )}
      {tab === 'diagnostics' && (
        <DiagnosticsTab
          data={data}
          severity={severity}
          onSeverity={(wanted) => setPlace({ tab, ...(wanted && { severity: wanted }) })}
        />
      )}
      {opened.includes('registry') && (
        <div hidden={tab !== 'registry'}>
          <RegistryTab journal={journal} />
        </div>
      )}
    </section>
  )
})

/** What the page's address opens, until somebody chooses otherwise here. */
function usePlace() {
  const router = useRouter()
  // Selects the hash alone, so other changes of the address don't render the journal again.
  const hash = useLocation({ select: (location) => location.hash })
  // Kept as state and not derived from the hash, because a severity chosen in the diagnostics tab
  // changes the place but not the address.
  const [place, setPlace] = useState(() => monitorTabFromHash(hash))
  // A new hash wins over what was chosen here.
  if (useChanged(hash)) setPlace(monitorTabFromHash(hash))
  useEffect(() => {
    // Goes back to the address even if the hash is the same as before. Say it reads
    // `#monitor-diagnostics` and a severity was chosen in the tab: the event drops that severity,
    // which comparing hashes would not. The router is read when the event comes, so the hash is
    // not one from an earlier render.
    const follow = () => setPlace(monitorTabFromHash(router.latestLocation.hash))
    window.addEventListener('coinreckon-monitor-destination', follow)
    return () => window.removeEventListener('coinreckon-monitor-destination', follow)
  }, [router])

  const { tab, severity } = place
  // Effects run after the tab is in the document, so its section can be found by then. A different
  // severity scrolls to it again.
  useEffect(() => {
    // The account page looks for the place too, but may have done so before it was there.
    if (tab && monitorTabFromHash(router.latestLocation.hash).tab === tab)
      document.getElementById(`monitor-${tab}`)?.scrollIntoView({ block: 'start' })
  }, [tab, severity, router])
  // Makes this a pair with a type for each place, not an array of either.
  return [place, setPlace] as const
}
