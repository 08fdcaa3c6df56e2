/*
 * Draws the campaign-wide money screen from the shared table. The head gives the three sums of
 * campaignTotals and counts of pending loan applications and payment requests. Below stand two
 * searchable fold-out lists, one of the journal's sessions with their money and one of loans that
 * are no longer pending. Both lists work alike: local search state goes through a matcher into a
 * filtered list, and that list feeds the count, the empty message and the LongList. Nothing here
 * writes to the table, and the searches are independent and live in component state.
 */
import { useState } from 'react'
import { SessionMovement } from '#encounters/journal/session-movement.tsx'
import { useSessionSummary } from '#ledger/archives/use-archives.ts'
import { useTable } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { PlaySession } from '#model/records/journal/play-session.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import { momentWords } from '#platform/format-moment.ts'
import { matcher } from '#model/base/search.ts'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { SearchField } from '#ui/controls/search-field.tsx'
import { Select } from '#ui/controls/select.tsx'
import { FilterLine } from '#ui/lists/filter-line.tsx'
import { LongList } from '#ui/lists/long-list.tsx'
import { Waits } from '#ui/messages/waits.tsx'
import { campaignTotals } from './campaign-totals.ts'

/** What the whole campaign holds and owes, and what its evenings and its bank came to. */
export function FinancialOverview() {
  const table = useTable()
  // Everything below reads the table, so the sums and lists are not reached until there is one.
  if (!table) return <Waits />
  const { coins, value, debt } = campaignTotals(table)
  // Takes anything with a status, so the same count serves loans and payment requests. Only the
  // exact text 'pending' counts; an empty list gives 0.
  const waits = (list: readonly { status: string }[]) => list.filter(({ status }) => status === 'pending').length
  return (
    <section className="money-overview" aria-labelledby="financial-overview">
      <div className="section-head">
        <h2 className="subheading" id="financial-overview">
          Campaign financial overview
        </h2>
        <p className="small hint">
          {countOf(waits(table.loans), 'pending loan application')} ·{' '}
          {countOf(waits(table.journal.requests), 'pending payment request')}
        </p>
      </div>
      <p className="small hint overview-totals">
        Coins <strong>{formatCopper(coins)}</strong> · Inventory/property value <strong>{formatCopper(value)}</strong> ·
        Outstanding debt <strong>{formatCopper(debt)}</strong>
      </p>
      <div className="overview-lists">
        <SessionSummaries sessions={table.journal.sessions} ledger={table.ledger} />
        <BankDecisions loans={table.loans} />
      </div>
    </section>
  )
}

/**
 * The whole ledger is handed down to each session's row; nothing in this list narrows it first.
 */
interface SessionSummariesProps {
  sessions: readonly PlaySession[]
  ledger: readonly LedgerLine[]
}

function SessionSummaries({ sessions, ledger }: SessionSummariesProps) {
  const [query, setQuery] = useState('')
  const match = matcher(query)
  // The start is searched as the words momentWords makes of it, not as the raw number, so a query
  // must be written the way those words are. Name and date are given to one matcher together.
  const shown = sessions.filter(({ name, startedAt }) => match(name, momentWords(startedAt)))
  // Made once for both the fold's hint and the status line, so the two cannot disagree. With 12
  // sessions and 3 matches it begins "3 of 12". The plural is passed in because "summary" does not
  // take a bare s.
  const count = `${shown.length} of ${countOf(sessions.length, 'session summary', 'session summaries')}`
  return (
    <FoldSection title="Session financial summaries" hint={count}>
      <SearchField
        label="Search campaign report sessions"
        placeholder="Search session names or dates"
        value={query}
        onChange={setQuery}
      />
      <p role="status" className="small hint pt-2">
        {count}
      </p>
      {shown.length === 0 && (
        <p className="hint py-3">
          {sessions.length > 0
            ? 'No session summaries match. Clear the search to see every record.'
            : 'No named sessions recorded yet.'}
        </p>
      )}
      <LongList items={shown} keyOf={({ id }) => id} rowHeight={100} label="Session financial summaries">
        {(session) => <SessionSummary session={session} ledger={ledger} />}
      </LongList>
      <p className="small hint pt-3">
        Internal transfers are excluded from received/spent totals. Archived reports retain their original records;
        active activity is not an all-time site statistic.
      </p>
    </FoldSection>
  )
}

/**
 * A component of its own because useSessionSummary is a hook: it has to run once per mounted row
 * and cannot be called inside the render function given to LongList.
 */
function SessionSummary({ session, ledger }: { session: PlaySession; ledger: readonly LedgerLine[] }) {
  const reading = useSessionSummary(session)
  return (
    <div className="overview-session">
      <h3 className="font-semibold">{session.name}</h3>
      <SessionMovement session={session} ledger={ledger} reading={reading} />
    </div>
  )
}

/**
 * The keys are the values compared with a loan's status, and the texts are what the Select shows.
 * 'all' is the exception: no loan is compared with it, it switches the comparison off.
 */
const statuses = { all: 'All decisions', approved: 'Approved', denied: 'Denied' } as const
/**
 * Derived from the keys, so a choice added above is accepted by the state and the Select without a
 * second list to keep in step.
 */
type Status = keyof typeof statuses

function BankDecisions({ loans }: Pick<CampaignTable, 'loans'>) {
  const [query, setQuery] = useState('')
  const [status, setStatus] = useState<Status>('all')
  // Whatever is not pending counts as decided. A status besides approved and denied would
  // therefore be listed under All decisions but under neither of the narrower choices.
  const decided = loans.filter((loan) => loan.status !== 'pending')
  const match = matcher(query)
  // Both conditions must hold. The status is also among the searched texts, so typing "denied"
  // finds denied loans even while the Select stands at All decisions.
  const shown = decided.filter(
    (loan) => (status === 'all' || loan.status === status) && match(loan.purseName, loan.note, loan.status),
  )
  // Counted against the decided loans, not all loans. Of 10 loans with 4 pending, 2 matches read
  // "2 of 6", and the sentence after it accounts for the 4 left out.
  const count = `${shown.length} of ${countOf(decided.length, 'decision')}. Pending loan applications remain in Bank.`
  return (
    <FoldSection title="Bank decision history" hint={count}>
      <FilterLine
        search={
          <SearchField
            label="Search Bank decisions"
            placeholder="Find a name, request or decision"
            value={query}
            onChange={setQuery}
          />
        }
      >
        <Select aria-label="Bank decision status" options={statuses} value={status} onChange={setStatus} />
      </FilterLine>
      <p role="status" className="small hint">
        {count}
      </p>
      {shown.length === 0 && (
        <p className="hint py-3">
          {decided.length > 0
            ? 'No decisions match. Clear the search or choose All decisions.'
            : 'No loan decisions recorded yet.'}
        </p>
      )}
      <LongList items={shown} keyOf={({ id }) => id} rowHeight={44} label="Bank decisions">
        {({ purseName, note, copper, status: decision }) => (
          <p className="overview-decision">
            {purseName} · {note} · <strong>{formatCopper(copper)}</strong> · {decision}
          </p>
        )}
      </LongList>
    </FoldSection>
  )
}
