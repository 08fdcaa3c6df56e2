/*
 * Draws one evening as an article: its times, the coins it moved, the buttons to read more, and a
 * list of what is linked to it. The table supplies the archived report, the ledger and the
 * journal, while the session's summary is read separately. Linked gathers treasure, coin splits
 * and journal entries for the seat that looks, and sharedOut brings the first two into one shape
 * so that one list can show them.
 */
import { useSessionSummary } from '#ledger/archives/use-archives.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { PlaySession } from '#model/records/journal/play-session.ts'
import { sessionEncounterLootEntries } from '#model/rules/journal/journal-entries.ts'
import { inPlaySession } from '#model/rules/journal/period-totals.ts'
import { splitGroups, type SplitViewer } from '#model/view/recap/split-groups.ts'
import { treasurePoolRows } from '#model/view/recap/treasure-pool-rows.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { ReadReport } from '#shell/history/read-report.tsx'
import { TextLink } from '#shell/links/text-link.tsx'
import { journalEntryHref } from '#shell/links/journal-anchors.ts'
import { RecapButton } from '#shell/session/recap-button.tsx'
import { SessionMovement } from './session-movement.tsx'

interface EntryProps {
  session: PlaySession
  table: CampaignTable
}

/** One evening of play: when it was, what it moved, and the ways to read more of it. */
export function PlaySessionEntry({ session, table }: EntryProps) {
  const { id, name, startedAt, endedAt } = session
  // A report carries the id of the session it archives. The table may have no reports at all,
  // hence the empty list.
  const archived = findById(table.journal.reports ?? [], id)
  const moved = useSessionSummary(session)
  // True only once the summary has come back as unavailable and deferred. While it is still
  // undefined this is false, so the report's button shows.
  const isOnline = moved?.available === false && moved.deferred
  return (
    <article className="evening" aria-label={name}>
      <div>
        <h3 className="name">{name}</h3>
        <p className="small hint">
          {formatMoment(startedAt)} · {endedAt === undefined ? 'In progress' : 'Ended'}
        </p>
      </div>
      <SessionMovement session={session} ledger={table.ledger} reading={moved} />
      <div className="evening-acts">
        <RecapButton session={session} archived={archived} />
        {archived && !isOnline && <ReadReport report={archived} variant="outline" />}
      </div>
      <Linked session={session} table={table} isArchived={archived !== undefined} />
    </article>
  )
}

/** What was shared out that evening, and what was written about it. */
function Linked({ session, table, isArchived }: EntryProps & { isArchived: boolean }) {
  const { role, purseIds } = useSeat()
  const dm = role === 'dm'
  const { entries = [] } = table.journal
  // Role and purses go along, because what was written is looked up for the seat that reads.
  const written = sessionEncounterLootEntries(entries, { role, purseIds }, session.id)
  // The ledger and the activity began anew since an evening that is archived.
  const shared = isArchived ? [] : sharedOut(session, table, { dm, ownPurseIds: dm ? [] : purseIds })
  // Leaves no empty list behind for an evening with nothing to tell.
  if (shared.length + written.length === 0) return null
  return (
    <ul className="evening-linked">
      {shared.map(({ anchor, title, text }) => (
        <li key={anchor}>
          <strong>{title}</strong> · {text}
          {dm && <TextLink href={`/features/reports#${encodeURIComponent(anchor)}`}>Open in Activity</TextLink>}
        </li>
      ))}
      {written.map(({ id, title }) => (
        <li key={id}>
          <TextLink href={journalEntryHref(id)}>Read linked journal entry · {title}</TextLink>
        </li>
      ))}
    </ul>
  )
}

/**
 * One line below an evening, the same for treasure and for coins.
 */
interface Shared {
  /** Where the activity tells all of it. */
  anchor: string
  title: string
  text: string
}

/** Treasure that found its owners, then coins that were split. */
function sharedOut(session: PlaySession, { ledger, purses, journal }: CampaignTable, viewer: SplitViewer): Shared[] {
  // A running session has no end, so everything from its start on belongs to it. The start counts
  // and the end doesn't: for an evening from 100 to 200, loot resolved at 100 is in and loot at
  // 200 is out.
  const { startedAt, endedAt = Infinity } = session
  const treasure = journal.events.flatMap((event) => {
    const { at, lootResolution } = event
    // Each event is passed alone, so the first row can only be its own. An event without a
    // resolution, or outside the evening, gives no row and drops out below.
    const [row] = lootResolution && at >= startedAt && at < endedAt ? treasurePoolRows([event], purses) : []
    if (!row || !lootResolution) return []
    // One piece of text for each award in each lot: two ropes to Ana and one to Ben read "Ana:
    // Rope × 2. Ben: Rope × 1". A purse that is gone from the table becomes "A character".
    const awards = lootResolution.lots.flatMap(({ name, awards: given }) =>
      given.map(
        ({ purseId, quantity }) => `${findById(purses, purseId)?.name ?? 'A character'}: ${name} × ${quantity}`,
      ),
    )
    return { anchor: `loot-${row.id}`, title: row.title, text: awards.join('. ') }
  })
  // Splits are found through the evening's ledger lines, not through the times of the events.
  const lines = ledger.filter((line) => inPlaySession(session, line))
  // The number of shares is cut from the end of the title, so "Toll · 4 shares" becomes "Toll".
  // Without a split event to tell the shares, the text falls back to the group's amount.
  const splits = splitGroups(lines, journal.events, purses, viewer).map(({ id, title, copper, event }) => ({
    anchor: `split-${id}`,
    title: title.replace(/ · \d+ shares$/, ''),
    text: event?.split ? sharesText(event.split, viewer) : formatCopper(copper),
  }))
  return [...treasure, ...splits]
}

/**
 * For four shares of 500 copper the DM reads "4 shares of 5 gp" and a player "5 gp each".
 */
function sharesText({ n, share }: { n: number; share: number }, { dm }: SplitViewer): string {
  return dm ? `${countOf(n, 'share')} of ${formatCopper(share)}` : `${formatCopper(share)} each`
}
