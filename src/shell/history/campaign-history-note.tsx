/*
 * Draws a banner while the whole history loads or some of it is still missing here, and nothing
 * otherwise. The button starts the load, and its progress comes back through the history state and
 * takes the button's place.
 */
import { countOf } from '#model/base/text.ts'
import { hasLoadableHistory, hasUnloadedHistory } from '#rooms/history/held-history.ts'
import { loadAllHistory } from '#rooms/history/load-history.ts'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { ArrivingSessions } from './arriving-sessions.tsx'
import { LoadButton } from './load-button.tsx'
import { useHistoryState } from './use-history.ts'

/** Stands beside figures that would be others with the whole history; `what` names them. */
export function CampaignHistoryNote({ what = 'These figures' }: { what?: string }) {
  const { all, ledger, notes, reportError, arriving } = useHistoryState()
  // A running load keeps the banner up even if nothing counts as unloaded any more.
  if (!all && !hasUnloadedHistory()) return null
  // The total is never shown below what is done: 3 done with a total of 2 reads as 3 of 3. Of
  // several errors one shows, the ledger's before the notes' and the report's.
  return (
    <div role="group" aria-label="Campaign history" className="banner mb-4">
      <p role="status">
        {all
          ? `Loading the campaign's history… ${all.done} of ${countOf(Math.max(all.total, all.done), 'step')}`
          : `${what} include the history loaded on this device. Earlier entries and archived sessions are kept online.`}
      </p>
      {arriving && !arriving.isHere && <ArrivingSessions {...arriving} />}
      {!all && hasLoadableHistory() && <LoadButton label="Load all history" load={loadAllHistory} />}
      <ErrorLine>{ledger.error ?? notes.error ?? reportError}</ErrorLine>
    </div>
  )
}
