import { useLedgerValue } from '#ledger/use-ledger.ts'
import type { PlaySession } from '#model/records/journal/play-session.ts'
import { FoldSection } from '#ui/controls/fold-section.tsx'

/** The evenings of play: the DM starts and ends them, everybody finds what they moved. */
export function PlaySessions() {
  const sessions = useLedgerValue(({ journal }) => journal.sessions) ?? []
  const running = sessions.find(({ endedAt }) => endedAt === undefined)
  return (
    <FoldSection
      anchorId="sessions"
      title={running ? `Session · ${running.name}` : 'Play sessions'}
      hint="Named sessions, with recorded coin movement."
    >
      {sessions.length === 0 ? (
        <p className="hint">No sessions recorded yet. Earlier activity remains in the ledger.</p>
      ) : (
        <ul className="lines">
          {sessions.toReversed().map((session) => (
            <SessionLine key={session.id} session={session} />
          ))}
        </ul>
      )}
    </FoldSection>
  )
}

function SessionLine({ session: { name, startedAt, endedAt } }: { session: PlaySession }) {
  return (
    <li className="py-2">
      <div>
        <p className="font-semibold">{name}</p>
        <p className="small hint">
          {new Date(startedAt).toLocaleString()} · {endedAt === undefined ? 'In progress' : 'Ended'}
        </p>
      </div>
    </li>
  )
}
