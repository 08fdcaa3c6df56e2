import { useLocation } from '@tanstack/react-router'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { useViewerIdentity } from '#ledger/use-viewer-identity.ts'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { ArchivedReports } from './archived-reports.tsx'
import { EditReports } from './edit-reports.tsx'
import { FullActivity } from './full-activity.tsx'
import './records.css'

/** What the campaign remembers of money, goods and changes, as far as this seat may know. */
export function CampaignRecords() {
  const seat = useViewerIdentity(useSeat())
  const records = useLedgerValue(({ journal: { reports = [], editReports = [] } }) => ({ reports, editReports }))
  const hash = useLocation({ select: (location) => location.hash })
  if (!records) return <p role="status">Loading…</p>
  const edits = records.editReports.filter(({ purseId }) => seat.role === 'dm' || seat.purseIds.includes(purseId))
  return (
    <div id="review">
      <EditReports reports={edits} />
      <FoldSection title="Archived session reports" hint="Recorded before active logs are cleared.">
        <ArchivedReports reports={records.reports} seat={seat} />
      </FoldSection>
      <FoldSection
        title="Full activity"
        anchorId="full-activity"
        hint="Transactions and management events recorded by this version."
        defaultOpen
        reveal={/^(?:loot|split)-/.test(hash)}
      >
        <FullActivity seat={seat} />
      </FoldSection>
    </div>
  )
}
