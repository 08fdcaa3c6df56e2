/*
 * Lists the named sessions with a search and a state filter, and below them the evenings that were
 * played without a session. The table is read once and passed down to each entry; the query and
 * the state live only in this component. A campaign without sessions gets a hint about where its
 * earlier activity is, in place of the filters.
 */
import { useState } from 'react'
import { useTable } from '#ledger/use-ledger.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import { unnamedEvenings } from '#model/rules/journal/unnamed-evenings.ts'
import { formatMoment, momentWords } from '#platform/format-moment.ts'
import { matcher } from '#model/base/search.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { journalSessionHref } from '#shell/links/journal-anchors.ts'
import { SearchField } from '#ui/controls/search-field.tsx'
import { Select } from '#ui/controls/select.tsx'
import { FilterLine } from '#ui/lists/filter-line.tsx'
import { FoundCount } from '#ui/lists/found-count.tsx'
import { LongList } from '#ui/lists/long-list.tsx'
import { PlaySessionEntry } from './play-session-entry.tsx'
import { MovementHeads } from './session-movement.tsx'
import './play-sessions.css'

/**
 * The keys are the values of the filter as well as its type, so a new state also needs its case in
 * the filter below.
 */
const states = { all: 'All sessions', running: 'In progress', ended: 'Ended records' } as const
type State = keyof typeof states

/** The evenings of play that went on record, the latest first. */
export function RecordedSessions() {
  const table = useTable()
  const [query, setQuery] = useState('')
  const [state, setState] = useState<State>('all')
  if (!table) return null
  // The reports may be missing from a journal, and then count as none.
  const { sessions, reports = [] } = table.journal
  // Made before the early return, because both the empty and the full page end up showing it.
  const unnamed = <UnnamedEvenings reports={unnamedEvenings(table.journal)} />
  // Asks for the stored sessions, not the shown ones: a search that finds nothing has its own hint
  // and must keep its fields.
  if (sessions.length === 0) {
    // A room's play that ended without a named session took the ledger along.
    const earlier = reports.length > 0 ? 'is in the archived session reports' : 'remains in the ledger'
    return (
      <>
        <p className="hint">No sessions recorded yet. Earlier activity {earlier}.</p>
        {unnamed}
      </>
    )
  }
  const match = matcher(query)
  // Two booleans are compared: for "In progress" the left side is false, so a session passes when
  // it has no end, and for "Ended records" it is the other way round. The start is searched in
  // words too, so a date can be typed. The sorting makes a new array and leaves the table's own
  // order alone.
  const shown = sessions
    .filter(
      ({ name, startedAt, endedAt }) =>
        (state === 'all' || (state === 'ended') === (endedAt !== undefined)) && match(name, momentWords(startedAt)),
    )
    .toSorted((a, b) => b.startedAt - a.startedAt)
  return (
    <div>
      <h2 className="read-aloud">Recorded sessions</h2>
      <FilterLine
        search={
          <SearchField
            label="Search recorded sessions"
            placeholder="Search sessions or dates"
            value={query}
            onChange={setQuery}
          />
        }
      >
        <Select aria-label="Session state" options={states} value={state} onChange={setState} />
      </FilterLine>
      <p className="small hint">
        <FoundCount>
          {shown.length} of {countOf(sessions.length, 'session record')}
        </FoundCount>
      </p>
      {shown.length === 0 ? (
        <p className="hint py-4">No sessions match. Clear the search or choose All sessions.</p>
      ) : (
        <>
          <MovementHeads />
          <LongList items={shown} keyOf={({ id }) => id} rowHeight={65} label="Recorded sessions">
            {(session) => <PlaySessionEntry session={session} table={table} />}
          </LongList>
        </>
      )}
      {unnamed}
      <p className="small hint pt-3">
        Received/spent excludes internal coin transfers. Net is the balance movement; this is not a measure of newly
        earned wealth or changes in item valuations.
      </p>
    </div>
  )
}

/** They have a recap, too. */
function UnnamedEvenings({ reports }: { reports: readonly CampaignReport[] }) {
  // Without this an empty list would still be announced by its label. The reports are reversed in
  // a copy, so the last one stored comes first.
  if (reports.length === 0) return null
  return (
    <ul aria-label="Played without a session" className="py-2">
      {reports.toReversed().map(({ id, at }) => (
        <li key={id}>
          <TextLink href={journalSessionHref(id)}>Played without a session · {formatMoment(at)}</TextLink>
        </li>
      ))}
    </ul>
  )
}
