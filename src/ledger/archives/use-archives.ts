import { useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { deepFreeze } from '#model/base/frozen.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import type { PlaySession } from '#model/records/journal/play-session.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import { inPlaySession, periodTotals } from '#model/rules/journal/period-totals.ts'
import { sessionTallies } from '#model/rules/treasure/fairness/loot-tally.ts'
import {
  type ArchiveReading,
  type ArchiveSummary,
  type ArchiveViewer,
  deferredArchive,
  type UnreadArchive,
  withheldArchive,
} from '#model/view/history/archive-reading.ts'
import { failureText } from '#platform/failure-text.ts'
import { createListeners } from '#platform/listeners.ts'
import { whileWanted } from '#platform/while-wanted.ts'
import { useLedgerValue, useSeat } from '../use-ledger.ts'
import { useViewerIdentity } from '../use-viewer-identity.ts'
import type { ArchiveAnswers } from './archive-answers.ts'
import { askArchive } from './ask-archive.ts'
import { isOnline, sentReport } from './sent-report.ts'
import type { Period } from '#model/view/history/read-archive.ts'

/** Several screens may wait for the same session: all are told of it. */
const { subscribe, notify } = createListeners()

/** Reading failed before it began, such as without a connection on a device that never did it. */
const notRead = (error: unknown): UnreadArchive => ({
  available: false,
  error: failureText(error, 'This archived report could not be read. Try again.'),
})

/** What is learned of every ended session, and then remembered. */
interface Learned<Name extends keyof ArchiveAnswers> {
  known: (report: CampaignReport) => unknown
  remember: (report: CampaignReport, answer: ReturnType<ArchiveAnswers[Name]>) => void
}

/**
 * How many of the campaign's ended sessions, or of those that ended `after` another, nobody has read for this yet. They are
 * read one after the other, each once, from the moment in which a screen asks for them.
 */
export function useUnreadArchives<Name extends 'tally' | 'books' | 'properties'>(
  name: Name,
  { known, remember }: Learned<Name>,
  after = 0,
): number {
  const all = useLedgerValue(({ journal }) => journal.reports)
  const reports = useMemo(() => all?.filter(({ at }) => at > after), [all, after])
  const unread = useSyncExternalStore(subscribe, () => (reports ?? []).filter((report) => !known(report)).length)
  useEffect(() => {
    let isMounted = true
    for (const report of reports ?? []) {
      const isWanted = () => isMounted && !known(report)
      if (!isWanted()) continue
      void askArchive(name, { isWanted, given: () => ({ report: sentReport(report) }) as never })
        .then((answer) => {
          remember(report, deepFreeze(answer))
          notify()
        })
        .catch(() => undefined)
    }
    return () => {
      isMounted = false
    }
  }, [reports, name, known, remember])
  return unread
}

/** Whether what the campaign's ended sessions came to is known. */
export function useArchivesRead(): boolean {
  return useUnreadArchives('tally', sessionTallies) === 0
}

/** What was booked since a session ended, as far as it may take something back: the session's own records can't tell. */
export function useLinesSince({ at }: Pick<CampaignReport, 'at'>): readonly LedgerLine[] {
  const unread = useUnreadArchives('tally', sessionTallies, at)
  const ledger = useLedgerValue((table) => table.ledger)
  const reports = useLedgerValue(({ journal }) => journal.reports)
  return useMemo(() => {
    const later = (reports ?? []).flatMap((report) => (report.at > at && sessionTallies.known(report)) || [])
    const voids = later.flatMap((tally) => (typeof tally === 'string' ? [] : tally.voids))
    // Frozen, so that what is learned of all is remembered, and not worked out for each row.
    return Object.freeze([...(ledger ?? []), ...voids])
    // oxlint-disable-next-line react/exhaustive-deps -- each session that is read tells more
  }, [ledger, reports, at, unread])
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
    return whileWanted(
      (signal) => readArchive(report, viewer, () => !signal.aborted),
      (reading) => setLast({ id: report.id, viewer, reading }),
    )
  }, [report, viewer, isHere])
  if (!isHere) return deferredArchive
  return last?.id === report.id && last.viewer === viewer ? last.reading : undefined
}

/** The same for whoever needs it once, such as to download it. */
export function readArchive(
  report: CampaignReport,
  viewer?: ArchiveViewer,
  isWanted?: () => boolean,
): Promise<ArchiveReading> {
  if (isOnline(report)) return Promise.resolve(deferredArchive)
  const given = () => ({ report: sentReport(report), viewer })
  return askArchive('whole', { isUrgent: true, given, isWanted }).catch(notRead)
}

const bounds = ['startedAt', 'endedAt', 'startLedgerIds', 'endLedgerIds'] as const

/** What moved in the session that a report archives. The report is another one for each seat, so a seat needs no name. */
const sums = new WeakMap<CampaignReport, { period: Period | undefined; sum: ArchiveSummary }>()

function knownSum(report: CampaignReport | undefined, period: Period | undefined): ArchiveSummary | undefined {
  const known = report && sums.get(report)
  return known && bounds.every((bound) => known.period?.[bound] === period?.[bound]) ? known.sum : undefined
}

/** Counts what was learned, since each of it may be of use to whoever shows a list. */
let learned = 0

type Archived = readonly [report: CampaignReport, session: PlaySession | undefined]

/** Reads what isn't known yet, in this order; gives the way to stop. */
function learnSums(archived: readonly Archived[], viewer: ArchiveViewer): () => void {
  let isMounted = true
  for (const [report, session] of archived) {
    const isWanted = () => isMounted && !knownSum(report, session)
    if (isOnline(report) || !isWanted()) continue
    void askArchive('sum', { isWanted, given: () => ({ report: sentReport(report), session, viewer }) })
      .catch(notRead)
      .then((sum) => {
        sums.set(report, { period: session, sum })
        learned += 1
        notify()
      })
  }
  return () => {
    isMounted = false
  }
}

const archivedSum = ([report, session]: Archived) => (isOnline(report) ? deferredArchive : knownSum(report, session))

/** What moved in a play session, as far as whoever looks may know; undefined while its archive is being read. */
export function useSessionSummary(session: PlaySession): ArchiveSummary | undefined {
  const seat = useSeat()
  const viewer = useViewerIdentity(seat)
  const report = useLedgerValue(({ journal }) => findById(journal.reports ?? [], session.id))
  const current = useLedgerValue(({ ledger, journal }): ArchiveSummary | undefined => {
    if (findById(journal.reports ?? [], session.id)) return undefined
    const isPlayer = seat.role === 'player'
    // What moved there went into a report, and players have those of the sessions that they played.
    if (isPlayer && session.endedAt !== undefined && !ledger.some((line) => inPlaySession(session, line)))
      return withheldArchive
    return { available: true, summary: periodTotals(ledger, session, isPlayer ? seat.purseIds : undefined) }
  })
  const archived = useSyncExternalStore(subscribe, () => report && archivedSum([report, session]))
  useEffect(() => (report ? learnSums([[report, session]], viewer) : undefined), [report, session, viewer])
  return current ?? archived
}

/** Whether each of these ended sessions reads, and why not; undefined where that isn't known yet. */
export function useArchiveStates(reports: readonly CampaignReport[]): readonly (ArchiveSummary | undefined)[] {
  const viewer = useViewerIdentity(useSeat())
  const sessions = useLedgerValue(({ journal }) => journal.sessions)
  useSyncExternalStore(subscribe, () => learned)
  const archived = useMemo(
    () => reports.map((report): Archived => [report, findById(sessions ?? [], report.id)]),
    [reports, sessions],
  )
  useEffect(() => learnSums(archived, viewer), [archived, viewer])
  return archived.map(archivedSum)
}
