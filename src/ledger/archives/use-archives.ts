import { useEffect, useState, useSyncExternalStore } from 'react'
import { deepFreeze } from '#model/base/frozen.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import type { PlaySession } from '#model/records/journal/play-session.ts'
import { periodTotals } from '#model/rules/journal/period-totals.ts'
import { isTallyRead, rememberTally } from '#model/rules/treasure/fairness/archived-tally.ts'
import {
  type ArchiveReading,
  type ArchiveSummary,
  type ArchiveViewer,
  deferredArchive,
  type UnreadArchive,
} from '#model/view/history/archive-reading.ts'
import { createListeners } from '#platform/listeners.ts'
import { useLedgerValue, useSeat } from '../use-ledger.ts'
import { useViewerIdentity } from '../use-viewer-identity.ts'
import { askArchive } from './ask-archive.ts'
import { isOnline, sentReport } from './sent-report.ts'

/** Several screens may wait for the same session: all are told of it. */
const { subscribe, notify } = createListeners()

/** Reading failed before it began, such as without a connection on a device that never did it. */
const notRead = (error: unknown): UnreadArchive => ({
  available: false,
  error: (error instanceof Error && error.message) || 'This archived report could not be read. Try again.',
})

/**
 * Whether what the campaign's ended sessions came to is known. They are read one after the other, each once, from the
 * moment in which a screen asks for them.
 */
export function useArchivesRead(): boolean {
  const reports = useLedgerValue(({ journal }) => journal.reports)
  const isRead = useSyncExternalStore(subscribe, () => (reports ?? []).every(isTallyRead))
  useEffect(() => {
    let isMounted = true
    for (const report of reports ?? []) {
      const isWanted = () => isMounted && !isTallyRead(report)
      if (!isWanted()) continue
      void askArchive('tally', { isWanted, given: () => [sentReport(report)] })
        .then((tally) => {
          rememberTally(report, deepFreeze(tally))
          notify()
        })
        .catch(() => undefined)
    }
    return () => {
      isMounted = false
    }
  }, [reports])
  return isRead
}

/** An ended session as whoever looks may read it; undefined while it is being read. */
export function useArchivedReport(report: CampaignReport): ArchiveReading | undefined {
  return useArchiveReadBy(report, useViewerIdentity(useSeat()))
}

/** An ended session as this viewer may read it, or whole. It is kept for as long as it shows: it is a whole campaign. */
export function useArchiveReadBy(report: CampaignReport, viewer?: ArchiveViewer): ArchiveReading | undefined {
  const [last, setLast] = useState<{ id: string; viewer: typeof viewer; reading: ArchiveReading }>()
  const isHere = !isOnline(report)
  useEffect(() => {
    if (!isHere) return undefined
    let isWanted = true
    void askArchive('whole', {
      isUrgent: true,
      isWanted: () => isWanted,
      given: () => [sentReport(report), viewer],
    })
      .catch(notRead)
      .then((reading) => isWanted && setLast({ id: report.id, viewer, reading }))
    return () => {
      isWanted = false
    }
  }, [report, viewer, isHere])
  if (!isHere) return deferredArchive
  return last?.id === report.id && last.viewer === viewer ? last.reading : undefined
}

type Period = Pick<PlaySession, 'startedAt' | 'endedAt' | 'startLedgerIds' | 'endLedgerIds'>
const bounds = ['startedAt', 'endedAt', 'startLedgerIds', 'endLedgerIds'] as const

/** What moved in the session that a report archives. The report is another one for each seat, so a seat needs no name. */
const sums = new WeakMap<CampaignReport, { period: Period | undefined; sum: ArchiveSummary }>()

function knownSum(report: CampaignReport | undefined, period: Period | undefined): ArchiveSummary | undefined {
  const known = report && sums.get(report)
  return known && bounds.every((bound) => known.period?.[bound] === period?.[bound]) ? known.sum : undefined
}

function useSum(report: CampaignReport | undefined, session: PlaySession | undefined): ArchiveSummary | undefined {
  const viewer = useViewerIdentity(useSeat())
  const sum = useSyncExternalStore(subscribe, () => knownSum(report, session))
  const isKnown = sum !== undefined
  useEffect(() => {
    if (!report || isKnown || isOnline(report)) return undefined
    let isMounted = true
    const isWanted = () => isMounted && !knownSum(report, session)
    void askArchive('sum', { isWanted, given: () => [sentReport(report), session, viewer] })
      .catch(notRead)
      .then((read) => {
        sums.set(report, { period: session, sum: read })
        notify()
      })
    return () => {
      isMounted = false
    }
  }, [report, session, viewer, isKnown])
  return report && isOnline(report) ? deferredArchive : sum
}

/** What moved in a play session, as far as whoever looks may know; undefined while its archive is being read. */
export function useSessionSummary(session: PlaySession): ArchiveSummary | undefined {
  const { role, purseIds } = useSeat()
  const report = useLedgerValue(({ journal }) => findById(journal.reports ?? [], session.id))
  const current = useLedgerValue(({ ledger, journal }) =>
    findById(journal.reports ?? [], session.id)
      ? undefined
      : periodTotals(ledger, session, role === 'player' ? purseIds : undefined),
  )
  const archived = useSum(report, session)
  return current ? { available: true, summary: current } : archived
}

/** Whether an ended session reads, and why not; undefined until that is known. */
export function useArchiveState(report: CampaignReport): ArchiveSummary | undefined {
  return useSum(
    report,
    useLedgerValue(({ journal }) => findById(journal.sessions, report.id)),
  )
}
