/*
 * Lists the ledger lines of the player's purses, with filters, totals and pages.
 * RecordedTransactions holds the one filter and decides between two sources: the live ledger, or
 * the snapshot of an archived report when the chosen session has one. Either way Transactions does
 * the same work: it picks the purses' lines, filters and sorts them, groups repeated ones and
 * shows a page of the groups. Totals are taken before grouping and paging, so they cover all
 * matching lines. Filter objects are replaced and not changed in place, and paging relies on that
 * to notice a new filter.
 */
import { compareNames } from '#model/base/compare-names.ts'
import { useMemo, useState } from 'react'
import { useArchivedReport } from '#ledger/archives/use-archives.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { useViewerIdentity } from '#ledger/use-viewer-identity.ts'
import { LedgerCsvButton } from '#encounters/records/ledger-csv-button.tsx'
import { groupBy } from '#model/base/group-by.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { tellApart } from '#model/base/tell-apart.ts'
import { byCodeUnit, countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Holding } from '#model/records/items/holding.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import { inPlaySession, ledgerTotals, periodLedgerLines } from '#model/rules/journal/period-totals.ts'
import { dailySummary, repeatedKey } from '#model/rules/ledger/daily-summary.ts'
import { purchasedHolding } from '#model/rules/ledger/purchased-holding.ts'
import { toldLine, toldSummary } from '#model/rules/ledger/told-summary.ts'
import { formatDay } from '#platform/format-moment.ts'
import { ActivityBook, ActivityLine } from '#shell/history/activity-line.tsx'
import { ArchivedSessionLoader } from '#shell/history/archived-session-loader.tsx'
import { EarlierEntriesLoader, HistorySearchNote, LedgerCoverageNote } from '#shell/history/earlier-entries.tsx'
import { useNoneYet } from '#shell/history/use-none-yet.ts'
import { holdingAnchorId } from '#shell/links/anchors.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { SearchField } from '#ui/controls/search-field.tsx'
import { Select } from '#ui/controls/select.tsx'
import { FilterLine } from '#ui/lists/filter-line.tsx'
import { FoundCount } from '#ui/lists/found-count.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { matcher } from '#model/base/search.ts'
import { OriginalRecordDialog } from './original-record-dialog.tsx'

/**
 * These texts are compared directly with a line's transactionType and are also shown as the
 * options. A line with no type matches none of them and is found only under All types.
 */
const types = ['purchase', 'sale', 'transfer', 'loan', 'payment', 'adjustment', 'void'] as const
/**
 * An empty string means no limit. The session field holds the id of either a session or a report.
 * Adding a field here widens the Filter type, and the clear button then takes it into account by
 * itself.
 */
const noFilter = { account: '', session: '', type: '', query: '' }
type Filter = typeof noFilter

interface RecordedTransactionsProps {
  table: CampaignTable
  /** The player's own. */
  purses: readonly Purse[]
}

/** Every coin that a player's characters received and paid, evening by evening. */
export function RecordedTransactions({ table, purses }: RecordedTransactionsProps) {
  const seat = useViewerIdentity(useSeat())
  const [filter, setFilter] = useState(noFilter)
  const { ledger, journal, holdings } = table
  const { sessions, reports = [] } = journal
  // The chosen id is looked up in both lists, and both may answer. A report decides that the
  // archive is read; the session, if there is one, still sets the bounds of the evening. With
  // neither, all active records are shown.
  const session = findById(sessions, filter.session)
  const report = findById(reports, filter.session)
  // Reports sharing an id with a session are left out, so an archived evening is offered once. The
  // two kinds are brought to the same id, name and moment before sorting, latest first.
  const evenings = [
    ...sessions.map(({ id, name, startedAt }) => ({ id, name, at: startedAt })),
    // Play that ended without a named session left only its report.
    ...reports.filter(({ id }) => !findById(sessions, id)),
  ]
    .toSorted((a, b) => b.at - a.at)
    .map(({ id, name, at }) => ({ id, name, place: formatDay(at) }))
  // What both sources need alike. ArchivedTransactions passes most of it on to Transactions
  // unchanged.
  const shown = { filter, holdings, purses, session, hasReports: reports.length > 0 }
  // The coverage note shows when no session is chosen or the chosen one has not ended, as endedAt
  // is undefined in both cases. The key on the archived part starts it afresh for each report, so
  // a page turned in one evening is not carried into the next.
  return (
    <section aria-labelledby="recorded-transactions">
      <div className="section-head">
        <h2 className="heading" id="recorded-transactions">
          Recorded transactions
        </h2>
        <div className="ml-auto">
          <LedgerCsvButton seat={seat} />
        </div>
      </div>
      <Filters filter={filter} onChange={setFilter} purses={purses} evenings={evenings} />
      {report ? (
        <ArchivedTransactions key={report.id} report={report} {...shown} />
      ) : (
        <>
          <HistorySearchNote list="ledger" active={filter.query.trim() + filter.account + filter.type !== ''} />
          {session?.endedAt === undefined && <LedgerCoverageNote since={session?.startedAt} ledger={ledger} />}
          <Transactions ledger={ledger} {...shown} />
          <EarlierEntriesLoader list="ledger" />
        </>
      )}
    </section>
  )
}

/**
 * Controlled from above: the component keeps no state and hands back a whole new filter on each
 * change.
 */
interface FiltersProps {
  filter: Filter
  onChange: (filter: Filter) => void
  purses: readonly Purse[]
  /** The latest first. */
  evenings: readonly { id: string; name: string; place: string }[]
}

function Filters({ filter, onChange, purses, evenings }: FiltersProps) {
  // Builds one Select for one field of the filter. The change copies the other fields and replaces
  // the named one, so choosing a type leaves the search and the purse as they were. The text given
  // as all is what stands for no choice.
  const choose = (name: keyof Filter, label: string, all: string, options: readonly { id: string; name: string }[]) => (
    <Select
      aria-label={label}
      none={all}
      options={options.map(({ id, name: text }) => ({ value: id, label: text }))}
      value={filter[name]}
      onChange={(value) => onChange({ ...filter, [name]: value })}
    />
  )
  return (
    <FilterLine
      search={
        <SearchField
          label="Search transactions"
          placeholder="Search transactions"
          value={filter.query}
          onChange={(query) => onChange({ ...filter, query })}
        />
      }
    >
      {choose('account', 'Whose purse', 'All purses', purses)}
      {choose('session', 'Financial session', 'Active records', tellApart(evenings))}
      {choose(
        'type',
        'Transaction type',
        'All types',
        types.map((type) => ({ id: type, name: type })),
      )}
      {Object.values(filter).some(Boolean) && (
        <Button variant="ghost" onClick={() => onChange(noFilter)}>
          Clear financial filters
        </Button>
      )}
    </FilterLine>
  )
}

/**
 * Shared by the live and the archived view. The purses set whose lines are listed, and hasReports
 * only adds a hint to the empty message.
 */
interface ShownProps {
  filter: Filter
  /** In which a purchase may still be found. */
  holdings: readonly Holding[]
  purses: readonly Purse[]
  /**
   * Undefined means no bounds in time: every line of the given ledger that belongs to the purses
   * is taken.
   */
  session: CampaignTable['journal']['sessions'][number] | undefined
  hasReports: boolean
}

/** The money of an ended evening, which left the ledger with it. */
function ArchivedTransactions({ report, ...shown }: ShownProps & { report: CampaignReport }) {
  // Four outcomes in turn: no reading yet shows the waiting text, an available one its snapshot, a
  // deferred one the loader, and anything else the error.
  const reading = useArchivedReport(report)
  if (!reading) return <p role="status">Reading the session’s records…</p>
  if (reading.available) {
    const { session, purses } = shown
    // This is the ledger of the snapshot, not the live one. Lines of the player's purses that fall
    // outside the session are set apart as earlier. Without a session there are no bounds to
    // compare with, so the main list already holds them all and nothing is set apart.
    const { ledger } = reading.snapshot
    // What came in and went out between two sessions is archived with the later one.
    const earlier = session
      ? ledger.filter((line) => findById(purses, line.purseId) && !inPlaySession(session, line))
      : []
    // In the inner list session={undefined} must come after the spread to override it. With the
    // session left in, the period would be applied to lines chosen for lying outside it. The
    // number in the fold's title is counted before the filter, so the list inside may be shorter.
    return (
      <>
        <Transactions ledger={ledger} {...shown} />
        {earlier.length > 0 && (
          <Disclosure summary={`Before this session · ${earlier.length}`}>
            <Transactions ledger={earlier} {...shown} session={undefined} />
          </Disclosure>
        )}
      </>
    )
  }
  // No sums: they would claim that nothing was earned or spent.
  return reading.deferred ? (
    <ArchivedSessionLoader id={report.id} name={report.name} />
  ) : (
    <ErrorLine>{reading.error}</ErrorLine>
  )
}

/** The newest first; of the same moment, by their ids. */
function filterLedgerLines(lines: readonly LedgerLine[], { account, type, query }: Filter): LedgerLine[] {
  // The search runs over the told text of a line, which is also what a single entry displays. An
  // empty account or type lets each line through.
  const match = matcher(query)
  return lines
    .filter(
      (line) =>
        (account === '' || line.purseId === account) &&
        (type === '' || line.transactionType === type) &&
        match(toldLine(line)),
    )
    .toSorted((a, b) => b.at - a.at || byCodeUnit(a.id, b.id))
}

/**
 * Counts entries, not ledger lines: a group of repeated lines takes one place on the page, however
 * many it holds.
 */
const pageLength = 25

/**
 * The data narrows in steps: ledger to own lines, to filtered lines, to grouped entries, to one
 * page. Count and sums come from the filtered lines, the number of pages from the entries.
 */
function Transactions(props: ShownProps & { ledger: readonly LedgerLine[] }) {
  const { ledger, session, purses, filter, holdings, hasReports } = props
  // With a session the choice of lines is left to periodLedgerLines, so period and purses are
  // applied together; without one the purse alone decides. The filter is not among the
  // dependencies because it is applied in the next step.
  const own = useMemo(() => {
    const purseIds = purses.map(({ id }) => id)
    return session
      ? periodLedgerLines(ledger, session, purseIds)
      : ledger.filter(({ purseId }) => purseIds.includes(purseId))
  }, [ledger, session, purses])
  const lines = useMemo(() => filterLedgerLines(own, filter), [own, filter])
  // Lines with the same repeatedKey become one entry. An entry of one line is drawn as an ordinary
  // transaction, a larger one as a sum that opens to its lines.
  const entries = useMemo(() => [...groupBy(lines, repeatedKey).values()], [lines])
  // Another filter begins at the first page.
  const [turned, setTurned] = useState({ filter, page: 0 })
  // 60 entries make 3 pages, the last with 10. At least 1 is kept so that an empty list still has
  // page 0 as its last page, and the number below cannot become negative.
  const pages = Math.max(1, Math.ceil(entries.length / pageLength))
  // Compares the filter objects by identity: a page turned under another filter object is ignored
  // and page 0 is shown. The minimum keeps the page in range when the list shrinks: at index 2 of
  // 60 entries, a fall to 30 leaves 2 pages and moves to index 1.
  const page = turned.filter === filter ? Math.min(turned.page, pages - 1) : 0
  const { received, spent, net } = ledgerTotals(lines)
  const none = useNoneYet('transactions', 'No transactions recorded yet.')
  // Stores the filter together with the page, which is what makes the check above work. The range
  // is not checked here; the buttons are disabled at both ends.
  const turnTo = (next: number) => setTurned({ filter, page: next })
  // The scale given to ActivityBook is the largest absolute amount among all entries, not just
  // those on this page, so it does not change as pages are turned. It starts from 0.
  return (
    <>
      <p className="small hint">
        <FoundCount>
          {countOf(lines.length, 'original record')} · Received {formatCopper(received)} · Spent {formatCopper(spent)} ·
          Net {formatCopper(net)}.
        </FoundCount>{' '}
        Internal transfers are excluded from received/spent.
      </p>
      {lines.length === 0 ? (
        <p className="hint py-4">
          {Object.values(filter).some(Boolean)
            ? 'No transactions match. Clear filters to see every available record.'
            : none}
          {hasReports && !filter.session && ' Choose a session above for what came before.'}
        </p>
      ) : (
        <ActivityBook greatest={entries.reduce((most, entry) => Math.max(most, Math.abs(copperOf(entry))), 0)}>
          <ul aria-label="Recorded transactions">
            {entries.slice(page * pageLength, (page + 1) * pageLength).map((entry) => {
              const [line] = entry
              // With a single purse the name would say nothing new, so it is left out.
              const account = purses.length > 1 ? findById(purses, line?.purseId ?? '')?.name : undefined
              // A lone line carries its anchor on the list item itself. A group's item has none,
              // because the anchors belong to the lines folded inside it.
              return entry.length === 1 && line ? (
                <li key={line.id} id={transactionAnchorId(line)} className="scroll-mt-24">
                  <Transaction line={line} holdings={holdings} account={account} />
                </li>
              ) : (
                <li key={line?.id}>
                  <RepeatedTransaction lines={entry} account={account} />
                </li>
              )
            })}
          </ul>
        </ActivityBook>
      )}
      {pages > 1 && (
        <nav aria-label="Financial history pages" className="owing-pages">
          <Button variant="secondary" disabled={page === 0} onClick={() => turnTo(page - 1)}>
            Previous transactions
          </Button>
          <span className="small hint" role="status">
            Page {page + 1} of {pages} · all records retained
          </span>
          <Button variant="secondary" disabled={page === pages - 1} onClick={() => turnTo(page + 1)}>
            Next transactions
          </Button>
        </nav>
      )}
    </>
  )
}

/**
 * Used for single and grouped lines alike, so a record has the same anchor whichever way it is
 * drawn. The id is encoded because it goes into an element id.
 */
const transactionAnchorId = ({ id }: LedgerLine) => `transaction-${encodeURIComponent(id)}`

/**
 * Keeps the signs: three lines of −200 give −600, while +100 and −100 give 0. Where size alone
 * matters, the caller takes the absolute value.
 */
const copperOf = (lines: readonly LedgerLine[]) => lines.reduce((sum, { copper }) => sum + copper, 0)

/**
 * Goes by the text of the summaries and not by the recorded moment.
 */
const byDay = (a: LedgerLine, b: LedgerLine) => compareNames(a.summary, b.summary)

interface EntryProps {
  /** Whose money it was, among several purses. */
  account: string | undefined
}

/**
 * Stands for a group with one heading and one sum. Heading and moment come from the first line,
 * and the fold lists all the lines with their own amounts, so nothing is lost by the grouping.
 */
function RepeatedTransaction({ lines, account }: EntryProps & { lines: readonly LedgerLine[] }) {
  const [first] = lines
  if (!first) return null
  return (
    <ActivityLine summary={dailySummary(first.summary)} at={first.at} copper={copperOf(lines)} account={account}>
      <Disclosure variant="inline" summary={countOf(lines.length, 'original record')}>
        <ul className="small">
          {lines.toSorted(byDay).map((line) => (
            <li key={line.id} id={transactionAnchorId(line)} className="scroll-mt-24">
              {toldSummary(line.summary)} · {formatCopper(line.copper)}
            </li>
          ))}
        </ul>
      </Disclosure>
    </ActivityLine>
  )
}

function Transaction({ line, holdings, account }: EntryProps & { line: LedgerLine; holdings: readonly Holding[] }) {
  // The default is wording for the reader, not a stored type. It appears in the entry's kind and
  // matches no choice in the type filter, which looks at the line itself.
  const { at, copper, transactionType = 'Legacy type not recorded', purchase } = line
  // Either sign is enough. A line without a type but with a stored holding still gets its purchase
  // links, and so does one typed as a purchase with no details stored.
  const isPurchase = transactionType === 'purchase' || Boolean(purchase?.holding)
  return (
    <ActivityLine
      summary={toldLine(line)}
      at={at}
      copper={copper}
      account={account}
      kind={`Original record · ${transactionType}`}
    >
      {isPurchase && <Bought line={line} lot={purchasedHolding(line, holdings)} />}
    </ActivityLine>
  )
}

/**
 * The original record can be opened whether or not a lot was found. With a lot there is also a
 * link to its place in the inventory; without one the dialog explains the absence instead.
 */
function Bought({ line, lot }: { line: LedgerLine; lot: Holding | undefined }) {
  return (
    <div className="owed-links">
      <OriginalRecordDialog record={line} label="Read original purchase record">
        {!lot && (
          <p className="small hint">
            An exact current inventory lot is unavailable. This original transaction remains readable; stored purchase
            details are shown when available.
          </p>
        )}
      </OriginalRecordDialog>
      {lot && <TextLink href={`/party?section=funds#${holdingAnchorId(lot.id)}`}>Open purchased inventory</TextLink>}
    </div>
  )
}
