import { parseArchivedSnapshot } from '../../checks/archive/parse-archived-snapshot.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { CampaignReport } from '../../records/journal/campaign-report.ts'
import type { PlaySession } from '../../records/journal/play-session.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import { isDeferredReport } from '../../rules/journal/deferred-report.ts'
import { type PeriodTotals, periodTotals } from '../../rules/journal/period-totals.ts'
import { playerView } from '../player-view.ts'
import type { Viewer, ViewOptions } from '../viewing.ts'

/** Why an ended session tells nothing: its text is kept online, or doesn't read. */
export interface UnreadArchive {
  available: false
  deferred?: true
  error: string
}

/** An ended session: the whole campaign as it stood then. */
export type ArchiveReading = { available: true; snapshot: CampaignTable } | UnreadArchive

/** What moved in a play session. */
export type ArchiveSummary = { available: true; summary: PeriodTotals } | UnreadArchive

/** Who reads an ended session. */
export type ArchiveViewer = Omit<Viewer, 'id'> &
  Partial<Pick<Viewer, 'id'>> &
  Pick<ViewOptions, 'ownedDevice' | 'tabletopProjected'>

export const deferredArchive: UnreadArchive = Object.freeze({
  available: false,
  deferred: true,
  error: 'This archived session is kept online. Load it to read it.',
})

export const unreadableArchive: UnreadArchive = Object.freeze({
  available: false,
  error: 'This archived report cannot be read. Totals are unavailable. Keep its original backup for recovery.',
})

/** Reads an ended session, as one seat may know it or whole. It takes up to half a second: pages leave it to a worker. */
export function readArchivedReport(report: CampaignReport, viewer?: ArchiveViewer): ArchiveReading {
  if (report.deferred || isDeferredReport(report)) return deferredArchive
  if (report.error !== undefined) return unreadableArchive
  try {
    const whole = parseArchivedSnapshot(report.snapshot)
    if (!viewer) return { available: true, snapshot: whole }
    const { id = '', role, purseIds, ownedDevice, tabletopProjected } = viewer
    return { available: true, snapshot: playerView(whole, { id, role, purseIds }, { ownedDevice, tabletopProjected }) }
  } catch {
    return unreadableArchive
  }
}

type Period = Pick<PlaySession, 'startedAt' | 'endedAt' | 'startLedgerIds' | 'endLedgerIds'>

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
