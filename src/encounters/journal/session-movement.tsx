import type { PlaySession } from '#model/records/journal/play-session.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import type { PeriodTotals } from '#model/rules/journal/period-totals.ts'
import type { ArchiveSummary } from '#model/view/history/archive-reading.ts'
import { UnreadSession } from '#shell/history/archived-session-loader.tsx'
import { LedgerCoverage } from '#shell/history/ledger-coverage.tsx'
import { FigureUnits } from '#ui/lists/figure-table.tsx'
import { Worth } from '#ui/money/worth.tsx'
import './play-sessions.css'

/** Over the figures of all evenings, where there is room for columns. */
export function MovementHeads() {
  return (
    <div className="evening evening-heads" aria-hidden>
      <span />
      <div className="evening-totals">
        {['Received', 'Spent', 'Net'].map((label) => (
          <div key={label}>
            <span className="caps">{label}</span>
            <FigureUnits />
          </div>
        ))}
      </div>
      <span />
    </div>
  )
}

interface SessionMovementProps {
  session: PlaySession
  /** The present one, of which the totals of a running session are made. */
  ledger: readonly LedgerLine[]
  /** None while it is being read. */
  reading: ArchiveSummary | undefined
}

/** What an evening brought and cost, or why nobody can tell. */
export function SessionMovement({ session, ledger, reading }: SessionMovementProps) {
  if (!reading) return <p className="small hint">Reading the session’s records…</p>
  if (!reading.available) return <UnreadSession session={session} reading={reading} />
  return (
    <div>
      <Totals {...reading.summary} />
      {session.endedAt === undefined && <LedgerCoverage since={session.startedAt} ledger={ledger} />}
    </div>
  )
}

function Totals({ received, spent, net }: PeriodTotals) {
  return (
    <dl className="evening-totals">
      {Object.entries({ Received: received, Spent: spent, Net: net }).map(([label, copper]) => (
        <div key={label}>
          <dt className="small hint">{label}</dt>
          <dd>
            <Worth copper={copper} {...(label === 'Net' && copper > 0 && { sign: '+' })} />
          </dd>
        </div>
      ))}
    </dl>
  )
}
