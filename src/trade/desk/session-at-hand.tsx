/*
 * Shows the running session with its number, its start and the money it has moved so far, or a
 * note that none is running. The session form stands below in both cases. SessionAtHand picks the
 * session from the journal, and Moved fetches its summary and adds the net as a last line.
 */
import { useSessionSummary } from '#ledger/archives/use-archives.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { PlaySession } from '#model/records/journal/play-session.ts'
import { movementParts } from '#model/rules/journal/period-totals.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { SessionForm } from '#shell/session/session-form.tsx'
import { sessionInfo } from '#shell/session/session-info.ts'
import { useAddressed } from '#ui/use-addressed.ts'
import { MoneySums } from '../finances/money-sums.tsx'

/**
 * The section's id and the address it answers to must be the same.
 */
const anchor = 'sessions'

/** The evening that goes on, with what it moved, and the way to the next one. */
export function SessionAtHand({ table }: { table: CampaignTable }) {
  const { running, number } = sessionInfo(table.journal)
  useAddressed(anchor)
  return (
    <section id={anchor} className="sheet days-session" data-tone="paper" aria-label="Session">
      {running ? (
        <>
          <header>
            <p className="caps">Session {number} · in progress</p>
            <h2 className="heading">{running.name}</h2>
            <p className="small hint">{formatMoment(running.startedAt)}</p>
          </header>
          <Moved session={running} />
        </>
      ) : (
        <header>
          <h2 className="heading">No session in progress</h2>
          <p className="small hint">What comes in and goes out is kept for each evening.</p>
        </header>
      )}
      <SessionForm isReviewed />
    </section>
  )
}

function Moved({ session }: { session: PlaySession }) {
  // A hook can't run only when there is a session, hence a component of its own that is rendered
  // with one.
  const moved = useSessionSummary(session)
  // Shows nothing as long as there is no summary or it isn't available, instead of sums of zero.
  if (!moved?.available) return null
  return (
    <MoneySums
      sums={[...movementParts(moved.summary), { label: 'Net', copper: moved.summary.net, className: 'total summed' }]}
    />
  )
}
