import { parseArchivedSnapshot } from '../../checks/archive/parse-archived-snapshot.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { CampaignReport } from '../../records/journal/campaign-report.ts'
import type { PlaySession } from '../../records/journal/play-session.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import { isDeferredReport } from '../../rules/journal/deferred-report.ts'
import { periodTotals } from '../../rules/journal/period-totals.ts'
import { playerView } from '../player-view.ts'
import {
  type ArchiveReading,
  type ArchiveSummary,
  type ArchiveViewer,
  deferredArchive,
  unreadableArchive,
} from './archive-reading.ts'
import { archiveContent } from './shown-reports.ts'

/** Reads an ended session, as one seat may know it or whole. It takes up to half a second: pages leave it to a worker. */
export function readArchivedReport(report: CampaignReport, viewer?: ArchiveViewer): ArchiveReading {
  const shown = archiveContent(report)
  if (shown) return shown.table && shown.error === undefined ? readable(shown.table) : unreadableArchive
  if (report.deferred || isDeferredReport(report)) return deferredArchive
  if (report.error !== undefined) return unreadableArchive
  try {
    const whole = parseArchivedSnapshot(report.snapshot)
    if (!viewer) return readable(whole)
    const { id = '', role, purseIds, ownedDevice, tabletopProjected } = viewer
    return readable(playerView(whole, { id, role, purseIds }, { ownedDevice, tabletopProjected }))
  } catch {
    return unreadableArchive
  }
}

const readable = (snapshot: CampaignTable): ArchiveReading => ({ available: true, snapshot })

export type Period = Pick<PlaySession, 'startedAt' | 'endedAt' | 'startLedgerIds' | 'endLedgerIds'>

/** Sums a session: from what it left behind when it ended, else from the ledger as it is. What doesn't read has no sum. */
export function summarizeArchivedReport(
  period: Period,
  ledger: readonly LedgerLine[],
  report?: CampaignReport,
  viewer?: ArchiveViewer,
): ArchiveSummary {
  const reading = report && readArchivedReport(report, viewer)
  if (reading && !reading.available) return reading
  const purseIds = viewer?.role === 'player' ? viewer.purseIds : undefined
  return { available: true, summary: periodTotals(reading?.snapshot.ledger ?? ledger, period, purseIds) }
}
