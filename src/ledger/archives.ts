import { useEffect, useState } from 'react'
import { areTalliesRead, readArchivedTallies } from '#model/rules/treasure/fairness/archived-tally.ts'
import { useLedgerValue } from './use-ledger.ts'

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
