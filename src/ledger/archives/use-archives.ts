import { useEffect, useMemo, useState } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import type { PlaySession } from '#model/records/journal/play-session.ts'
import { areTalliesRead, readArchivedTallies } from '#model/rules/treasure/fairness/archived-tally.ts'
import {
  type ArchiveReading,
  type ArchiveSummary,
  readArchivedReport,
  summarizeArchivedReport,
} from '#model/view/history/read-archive.ts'
import { useLedgerValue, useSeat } from '../use-ledger.ts'
import { useViewerIdentity } from '../use-viewer-identity.ts'

/** Lets the page draw, and answer whoever uses it. */
const pageTurn = () => new Promise((resolve) => setTimeout(resolve, 0))

/** Does long work a step at a time for as long as somebody wants it. */
async function goThrough(steps: Iterator<unknown>, isWanted: () => boolean): Promise<void> {
  while (isWanted() && !steps.next().done) await pageTurn()
}

/**
 * Whether the campaign's ended sessions are read. Each is a whole campaign as text: they are read one after the other,
 * each once, from the moment in which a screen asks for them.
 */
export function useArchivesRead(): boolean {
  const reports = useLedgerValue(({ journal }) => journal.reports)
  const [, redraw] = useState(0)
  const isRead = areTalliesRead(reports)
  useEffect(() => {
    if (isRead) return undefined
    let isWanted = true
    void goThrough(readArchivedTallies(reports), () => isWanted).then(() => isWanted && redraw((turn) => turn + 1))
    return () => {
      isWanted = false
    }
  }, [reports, isRead])
  return isRead
}

let queue: Promise<unknown> = Promise.resolve()

/** What comes of long work that waits for its turn; undefined until then. */
function useInTurn<T>(work: () => T): T | undefined {
  const [done, setDone] = useState<{ work: () => T; result: T }>()
  useEffect(() => {
    let isWanted = true
    queue = queue.then(pageTurn).then(() => isWanted && setDone({ work, result: work() }))
    return () => {
      isWanted = false
    }
  }, [work])
  return done?.work === work ? done.result : undefined
}

/** An ended session as whoever looks may read it; undefined while it is being read. */
export function useArchivedReport(report: CampaignReport): ArchiveReading | undefined {
  const viewer = useViewerIdentity(useSeat())
  return useInTurn(useMemo(() => () => readArchivedReport(report, viewer), [report, viewer]))
}

/** What moved in a play session, as far as whoever looks may know; undefined while its archive is being read. */
export function useSessionSummary(session: PlaySession): ArchiveSummary | undefined {
  const viewer = useViewerIdentity(useSeat())
  const report = useLedgerValue(({ journal }) => findById(journal.reports ?? [], session.id))
  const ledger = useLedgerValue((table) => table.ledger)
  return useInTurn(
    useMemo(
      () => () => summarizeArchivedReport(session, ledger ?? [], report, viewer),
      [session, ledger, report, viewer],
    ),
  )
}
