/*
 * Shows the campaign's records under three tabs: the running activity, the archived session
 * reports and the character edit reports. The table is followed through selectors, and what a
 * player may not know is left out before it reaches a list. The activity takes a slower path than
 * the rest: its rows are made from a settled copy of the table that trails the newest one. A link
 * into the activity turns to its tab.
 */
import { useLocation } from '@tanstack/react-router'
import { startTransition, useEffect, useMemo, useState } from 'react'
import { reportFailure } from '#ledger/run.ts'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { useViewerIdentity, type ViewerIdentity } from '#ledger/use-viewer-identity.ts'
import type { EditReport } from '#model/records/journal/edit-report.ts'
import { sheetChanges } from '#model/rules/characters/sheet-changes.ts'
import { activityRows } from '#model/view/recap/activity-rows.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { downloadJson } from '#platform/save-file.ts'
import { useChanged } from '#platform/use-changed.ts'
import { FeatureGround } from '#shell/features/feature-screen.tsx'
import { useNoneYet } from '#shell/history/use-none-yet.ts'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { TabPanels, Tabs } from '#ui/menus/tabs.tsx'
import { ArchivedReports } from './archived-reports.tsx'
import { FullActivity } from './full-activity.tsx'
import './records.css'

/** Links that end so lead to the full activity. */
const inActivity = /^(?:full-activity$|loot-|split-)/

interface CampaignRecordsProps {
  /** They are the whole screen: their names stand behind its title. */
  isScreen?: boolean
}

/** What the campaign remembers of money, goods and changes, as far as this seat may know. */
export function CampaignRecords({ isScreen = false }: CampaignRecordsProps) {
  const seat = useViewerIdentity(useSeat())
  // Either list may be absent from the journal and then counts as empty.
  const records = useLedgerValue(({ journal: { reports = [], editReports = [] } }) => ({ reports, editReports }))
  const { rows, ledger } = useActivityRows(seat)
  const hash = useLocation({ select: (location) => location.hash })
  const [chosen, setChosen] = useState<'activity' | 'archived' | 'edits'>('activity')
  // Tied to a change of the hash, so whoever turns to another tab afterwards isn't sent back by
  // the same link. 'full-activity' has to end there, while 'loot-' and 'split-' are followed by an
  // id.
  if (useChanged(hash, '') && inActivity.test(hash)) setChosen('activity')
  if (!records) return <p role="status">Loading…</p>
  const { reports } = records
  // The DM sees every edit; a player sees those of their own purses. The tab's count is taken
  // after this, so it doesn't give away that there are others.
  const edits = records.editReports.filter(({ purseId }) => seat.role === 'dm' || seat.purseIds.includes(purseId))
  // The heads and the panels are both made from this one list and share a prefix, so an id changed
  // here changes for both.
  const lists = [
    {
      id: 'activity',
      label: 'Full activity',
      count: rows.length,
      content: <FullActivity rows={rows} ledger={ledger} seat={seat} isFirst={reports.length === 0} />,
    },
    {
      id: 'archived',
      label: 'Archived session reports',
      count: reports.length,
      content: <ArchivedReports reports={reports} seat={seat} />,
    },
    { id: 'edits', label: 'Character edit reports', count: edits.length, content: <EditReports reports={edits} /> },
  ] as const
  const tabs = <Tabs label="Records" look="heads" prefix="records" current={chosen} onChange={setChosen} tabs={lists} />
  return (
    <div id="review" className="records">
      {isScreen ? <FeatureGround>{tabs}</FeatureGround> : tabs}
      <TabPanels prefix="records" current={chosen} panels={lists} />
    </div>
  )
}

/** They are made once everything else has shown: after years of play there are tens of thousands. */
function useActivityRows({ role, purseIds }: ViewerIdentity) {
  // Only what the rows are made from is selected.
  const activity = useLedgerValue(({ ledger, purses, journal }) => ({ ledger, purses, events: journal.events }))
  // The state the rows are made from. It is replaced by the effect below, so the rows can be a
  // moment older than the table.
  const [settled, setSettled] = useState(activity)
  useEffect(() => {
    let wait: ReturnType<typeof setTimeout> | undefined
    // A frame's callback runs before the browser paints, so the timer set inside it lets that
    // paint go first. The transition then lets React put the long work aside for something more
    // urgent.
    const frame = requestAnimationFrame(() => {
      wait = setTimeout(() => startTransition(() => setSettled(activity)))
    })
    // When the table changes again before the wait is over, the older state is dropped and only
    // the newer one settles. Clearing a timer that was never set does nothing.
    return () => {
      cancelAnimationFrame(frame)
      clearTimeout(wait)
    }
  }, [activity])
  // Made anew only when the settled state or the seat changes, not when a tab is chosen.
  const rows = useMemo(
    () => (settled ? activityRows(settled, { dm: role === 'dm', ownPurseIds: purseIds }) : []),
    [settled, role, purseIds],
  )
  // The ledger comes from the same settled state as the rows, so a row is never held against lines
  // of another moment.
  return { rows, ledger: settled?.ledger ?? [] }
}

/** What changed on characters' sheets while the DM let them be edited. */
function EditReports({ reports }: { reports: readonly EditReport[] }) {
  const none = useNoneYet('character edits', 'No character edits recorded.')
  return (
    <>
      <p className="small hint">Before and after each DM editing window.</p>
      {reports.length === 0 && <p className="hint">{none}</p>}
      {reports.map((report) => (
        <Disclosure key={report.id} variant="inline" summary={`${report.name} · ${formatMoment(report.at)}`}>
          <Changes report={report} />
          <Button
            variant="secondary"
            onClick={() =>
              void reportFailure(() => downloadJson(`coinreckon-character-edits-${report.id}.json`, report))
            }
          >
            Download changes
          </Button>
        </Disclosure>
      ))}
    </>
  )
}

function Changes({ report: { before, after } }: { report: EditReport }) {
  // Object.keys promises no more than strings, hence the cast. A field may yield any number of
  // changes, and flatMap joins them into one list.
  const changes = (Object.keys(after) as (keyof typeof after)[]).flatMap((field) => sheetChanges(field, before, after))
  return (
    <ul className="records-changes mb-3">
      {changes.length === 0 && <li>Nothing differs.</li>}
      {changes.map((change) => (
        <li key={change.label}>
          <strong>{change.label}:</strong> {change.before} <span className="arrow">→</span> {change.after}
        </li>
      ))}
    </ul>
  )
}
