import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { SessionForm } from '#shell/session/session-form.tsx'
import { sessionTitle } from '#shell/session/session-info.ts'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { RecordedSessions } from './recorded-sessions.tsx'

/** The evenings of play: the DM begins and ends them, everybody finds what they moved. */
export function PlaySessions() {
  const { role } = useSeat()
  const running = useLedgerValue(({ journal }) => journal.sessions.find(({ endedAt }) => endedAt === undefined))
  return (
    <FoldSection
      anchorId="sessions"
      title={running ? sessionTitle(running) : 'Play sessions'}
      hint="Named sessions, with recorded coin movement."
    >
      <div className="grid gap-6">
        {role === 'dm' && (
          <div className="max-w-xl">
            <SessionForm />
          </div>
        )}
        <RecordedSessions />
      </div>
    </FoldSection>
  )
}
