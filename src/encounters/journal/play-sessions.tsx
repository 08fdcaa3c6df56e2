import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { SessionForm } from '#shell/session/session-form.tsx'
import { sessionTitle } from '#shell/session/session-info.ts'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { RecordedSessions } from './recorded-sessions.tsx'

/** The evenings of play: the DM begins and ends them, everybody finds what they moved. */
export function PlaySessions() {
  const { role } = useSeat()
  const running = useLedgerValue(({ journal }) => journal.sessions.find(({ endedAt }) => endedAt === undefined))
  // Whoever looks for a recap, perhaps in the middle of play, isn't led to the button that ends the session.
  const areAddressed = useAddressed('recorded-sessions') !== false
  return (
    <FoldSection
      anchorId="sessions"
      reveal={areAddressed}
      title={running ? sessionTitle(running) : 'Play sessions'}
      hint="Named sessions, with recorded coin movement."
    >
      <div className="grid gap-6">
        {role === 'dm' && (
          <div className="max-w-xl">
            <SessionForm />
          </div>
        )}
        <div id="recorded-sessions" className="scroll-mt-24">
          <RecordedSessions />
        </div>
      </div>
    </FoldSection>
  )
}
