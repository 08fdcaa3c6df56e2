import { lazy, Suspense, useMemo } from 'react'
import { useSessionSummary } from '#ledger/archives/use-archives.ts'
import { useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { PlaySession } from '#model/records/journal/play-session.ts'
import { sessionEncounterLootEntries } from '#model/rules/journal/journal-entries.ts'
import { inPlaySession, type PeriodTotals } from '#model/rules/journal/period-totals.ts'
import { splitGroups } from '#model/view/recap/split-groups.ts'
import { useShellSlots } from '#shell/frame/shell-slots.ts'
import { ArchivedSessionLoader } from '#shell/history/archived-session-loader.tsx'
import { AppLink } from '#shell/links/app-link.tsx'
import { journalEntryHref } from '#shell/links/journal-anchors.ts'
import { RecapButton } from '#shell/session/recap-button.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { Worth } from '#ui/money/worth.tsx'

/** Only a room keeps earlier entries for itself. */
const LedgerCoverageNote = lazy(async () => ({
  default: (await import('#shell/history/earlier-entries.tsx')).LedgerCoverageNote,
}))

export const sessionTime = (at: number) => new Date(at).toLocaleString()

interface EntryProps {
  session: PlaySession
  table: CampaignTable
}

/** One evening of play: when it was, what it moved, and the ways to read more of it. */
export function PlaySessionEntry({ session, table }: EntryProps) {
  const { id, name, startedAt, endedAt } = session
  const archived = findById(table.journal.reports ?? [], id)
  return (
    <article className="evening" aria-label={name}>
      <div>
        <h3 className="name">{name}</h3>
        <p className="small hint">
          {sessionTime(startedAt)} · {endedAt === undefined ? 'In progress' : 'Ended'}
        </p>
      </div>
      <Movement session={session} table={table} />
      <div className="evening-acts">
        <RecapButton session={session} archived={archived} />
      </div>
      <Linked session={session} table={table} isArchived={archived !== undefined} />
    </article>
  )
}

function Movement({ session, table }: EntryProps) {
  const { joined } = useRoomLink()
  const reading = useSessionSummary(session)
  if (!reading) return <p className="small hint">Reading the session’s records…</p>
  if (!reading.available)
    return reading.deferred ? (
      <ArchivedSessionLoader id={session.id} name={session.name} />
    ) : (
      <ErrorLine>{reading.error}</ErrorLine>
    )
  return (
    <div>
      <Totals {...reading.summary} />
      {joined && session.endedAt === undefined && (
        <Suspense>
          <LedgerCoverageNote since={session.startedAt} ledger={table.ledger} />
        </Suspense>
      )}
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
            <Worth copper={copper} />
          </dd>
        </div>
      ))}
    </dl>
  )
}

/** What was shared out that evening, and what was written about it. */
function Linked({ session, table, isArchived }: EntryProps & { isArchived: boolean }) {
  const { role, purseIds } = useSeat()
  const { hasScreen } = useShellSlots()
  const { ledger, purses, journal } = table
  const dm = role === 'dm'
  const splits = useMemo(() => {
    // The ledger began anew since.
    if (isArchived) return []
    const lines = ledger.filter((line) => inPlaySession(session, line))
    return lines.some(({ split }) => split)
      ? splitGroups(lines, journal.events, purses, { dm, ownPurseIds: dm ? [] : purseIds })
      : []
  }, [ledger, purses, journal.events, session, isArchived, dm, purseIds])
  const entries = sessionEncounterLootEntries(journal.entries ?? [], { role, purseIds }, session.id)
  const hasJournal = hasScreen('/features/journal')
  if (splits.length === 0 && (entries.length === 0 || !hasJournal)) return null
  return (
    <ul className="evening-linked">
      {splits.map(({ id, title, copper, event }) => (
        <li key={id}>
          <strong>{title}</strong> ·{' '}
          {event?.split
            ? dm
              ? `${event.split.n} shares of ${formatCopper(event.split.share)}`
              : `${formatCopper(event.split.share)} each`
            : formatCopper(copper)}
          {dm && hasScreen('/features/reports') && (
            <AppLink href={`/features/reports#split-${encodeURIComponent(id)}`} className="link">
              Open in Activity
            </AppLink>
          )}
        </li>
      ))}
      {hasJournal &&
        entries.map(({ id, title }) => (
          <li key={id}>
            <AppLink href={journalEntryHref(id)} className="link">
              Read linked journal entry · {title}
            </AppLink>
          </li>
        ))}
    </ul>
  )
}
