/*
 * Brings loans and payments into one shape and draws them as a list that can be filtered. The
 * screens call requestsIn for the rows a seat may see and useLinkedRequest for the one that the
 * address names, then give the rows to RequestList. That list looks for the linked request itself
 * as well, to clear its filters when a link arrives. An approved request also gets a line that
 * leads on to its debt or to the records of the seat that reads.
 */
import { useLocation } from '@tanstack/react-router'
import { useState } from 'react'
import { formatCopper } from '#model/base/money/money-text.ts'
import { aroundNames, countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { FinanceLoan } from '#model/records/finance/finance-loan.ts'
import { askerName } from '#model/rules/review/review-rule.ts'
import { customerOf } from '#model/rules/party/hidden-shop-mark.ts'
import { useChanged } from '#platform/use-changed.ts'
import { loanAnchorId, loanRequestAnchorId } from '#shell/links/anchors.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { Button } from '#ui/controls/button.tsx'
import { SearchField } from '#ui/controls/search-field.tsx'
import { Select } from '#ui/controls/select.tsx'
import { FilterLine } from '#ui/lists/filter-line.tsx'
import { FoundCount } from '#ui/lists/found-count.tsx'
import { matcher } from '#model/base/search.ts'
import { inputsFor } from '#ui/controls/inputs-for.ts'

/** A payment or a loan that somebody asked for. */
interface FinancialRequest {
  /**
   * Kind and id together, as in "loan:inn" and "payment:inn", since a loan and a payment might
   * have the same id.
   */
  key: string
  kind: 'loan' | 'payment'
  id: string
  purseId: string
  /**
   * The name to show for whoever asked, which can name two people, as in "Ana for Ben".
   */
  who: string
  note: string
  copper: number
  /**
   * The filter calls the last two "decided".
   */
  status: 'pending' | 'approved' | 'denied'
}

/** What this seat may see: loans in their order, then payments, the latest first. */
export function requestsIn(table: CampaignTable, isOpen: (purseId: string) => boolean): FinancialRequest[] {
  const { loans, journal } = table
  // The rows are filtered while they are still whole records, because customerOf is given all of
  // one, and only then cut down to the shared fields. A request stays if either its purse or its
  // customer is open to the seat. The payments are sorted in a copy, since the table's own list
  // must not change.
  return [
    ...loans.map((loan) => ({ ...loan, kind: 'loan' as const, who: askerName(table, loan, loan.purseName) })),
    ...journal.requests
      .toSorted((a, b) => b.at - a.at)
      .map((payment) => ({ ...payment, kind: 'payment' as const, who: askerName(table, payment) })),
  ]
    .filter((request) => isOpen(request.purseId) || isOpen(customerOf(request)))
    .map(({ kind, id, purseId, who, note, copper, status }) => {
      return { key: `${kind}:${id}`, kind, id, purseId, who, note, copper, status }
    })
}

/** The request that the page's address leads to. */
export function useLinkedRequest(requests: readonly FinancialRequest[]): FinancialRequest | undefined {
  // Selecting just the hash spares the component a render when another part of the address
  // changes.
  const hash = useLocation({ select: (location) => location.hash })
  // Payments are never found here, and their lines carry no anchor either.
  return requests.find(({ kind, id }) => kind === 'loan' && loanRequestAnchorId(id) === hash)
}

/**
 * Serves as the start, as what the clear button sets, and as what an arriving link falls back to.
 * It has to name every field, because the clear button merges it into the filter.
 */
const noFilter = { query: '', status: 'all', kind: 'all' } as const
type Filter = { query: string; status: 'all' | 'pending' | 'decided'; kind: 'all' | 'loan' | 'payment' }

interface RequestListProps {
  /**
   * Pass the pending ones even with reviewOnly, since they are counted here.
   */
  requests: readonly FinancialRequest[]
  table: CampaignTable
  /**
   * Decides only where the note on an approved payment leads.
   */
  dm: boolean
  /** Beside a list of all that waits: only what was decided. */
  reviewOnly?: boolean
  /** The keys of those that stand above as well, where links lead to them. */
  above?: readonly string[]
}

/** What was asked for, and what became of it. */
export function RequestList({ requests, table, dm, reviewOnly = false, above = [] }: RequestListProps) {
  const [filter, setFilter] = useState<Filter>(noFilter)
  // Builds on the latest filter, so two changes in a row don't undo each other.
  const change = (part: Partial<Filter>) => setFilter((last) => ({ ...last, ...part }))
  // The key is compared, not the request: requestsIn makes new objects on each call, and every one
  // of them would look like a new link.
  const linked = useLinkedRequest(requests)?.key
  // What a link leads to must not be hidden by a filter.
  if (useChanged(linked, null) && linked) setFilter(noFilter)
  // The length is taken before the filters apply. Otherwise a search that leaves three of eight
  // would take away the very field it was typed in.
  const listed = reviewOnly ? requests.filter(({ status }) => status !== 'pending') : requests
  // A few are read sooner than sought.
  const isLong = listed.length > 5
  // Counted from everything that was passed in, so neither the filters nor reviewOnly change the
  // number.
  const pending = requests.filter(({ status }) => status === 'pending').length
  const match = matcher(filter.query)
  // Under "decided" both sides of the comparison are false for an approved or denied request, so
  // it passes, and a pending one fails. The status is searched as well: typing "denied" finds what
  // was refused.
  const shown = listed.filter(
    ({ kind, status, note, who }) =>
      (filter.kind === 'all' || filter.kind === kind) &&
      (filter.status === 'all' || (filter.status === 'pending') === (status === 'pending')) &&
      match(note, who, status),
  )
  // The hint to clear the filters needs something that they hide. With no requests at all only the
  // count is left.
  return (
    <div>
      {isLong && <Filters filter={filter} onChange={change} />}
      <p className={isLong ? 'small hint' : 'read-aloud'}>
        <FoundCount>
          {reviewOnly
            ? `${countOf(shown.length, 'decided request')} shown.`
            : `${shown.length} of ${countOf(requests.length, 'request')} shown.`}
        </FoundCount>{' '}
        {reviewOnly
          ? 'Pending requests are in the queue above.'
          : `${pending} still ${pending === 1 ? 'needs' : 'need'} DM review; filters do not change their status.`}
      </p>
      {shown.length > 0 && (
        <ul className="lines">
          {shown.map((request) => (
            <RequestLine
              key={request.key}
              request={request}
              table={table}
              dm={dm}
              isCopy={above.includes(request.key)}
            />
          ))}
        </ul>
      )}
      {listed.length > 0 && shown.length === 0 && (
        <p className="hint">No requests match. Clear the filters to see all of them.</p>
      )}
    </div>
  )
}

function Filters({ filter, onChange }: { filter: Filter; onChange: (part: Partial<Filter>) => void }) {
  const { field } = inputsFor(filter, onChange)
  return (
    <FilterLine
      search={
        <SearchField
          label="Search financial requests"
          placeholder="Find a name, request or decision"
          {...field('query')}
        />
      }
    >
      <Select
        aria-label="Financial request status"
        options={{ all: 'All request history', pending: 'Pending DM review', decided: 'Decided requests' }}
        {...field('status')}
      />
      <Select
        aria-label="Financial request type"
        options={{ all: 'Loans and payments', loan: 'Loan applications', payment: 'Payment requests' }}
        {...field('kind')}
      />
      <Button variant="ghost" onClick={() => onChange(noFilter)}>
        Clear request filters
      </Button>
    </FilterLine>
  )
}

/**
 * Has a text for each status, so the lookup in a line can't come up empty.
 */
const statusTexts = { pending: 'Pending', approved: 'Approved', denied: 'Denied' }

interface RequestLineProps {
  request: FinancialRequest
  table: CampaignTable
  dm: boolean
  /** Links to the request lead elsewhere. */
  isCopy: boolean
}

function RequestLine({ request, table, dm, isCopy }: RequestLineProps) {
  const { kind, id, who, copper, note, status } = request
  // Only a loan gets an anchor, and only where it doesn't also stand above; two elements with one
  // id would leave it open where a link leads.
  return (
    <li id={kind === 'loan' && !isCopy ? loanRequestAnchorId(id) : undefined} className="scroll-mt-24 py-2">
      <div>
        <p className="font-semibold">
          {kind === 'loan' ? 'Loan' : 'Payment'} · {aroundNames(who)} · {formatCopper(copper)}
        </p>
        <p>
          {note} · <strong>{statusTexts[status]}</strong>
        </p>
        {status === 'approved' &&
          (kind === 'payment' ? <HistoryNote dm={dm} /> : <LoanRecordNote loan={resultingLoan(request, table)} />)}
      </div>
    </li>
  )
}

/** The debt that came of an approved request; none where that isn't certain. */
function resultingLoan({ id, purseId }: FinancialRequest, { journal }: CampaignTable): FinanceLoan | undefined {
  // Two names are enough to tell one match from several. The purse has to agree as well as the
  // request's id, and a journal without finance records gives no debts.
  const [loan, another] = (journal.finance?.loans ?? []).filter(
    (candidate) => candidate.sourceLoanId === id && candidate.purseId === purseId,
  )
  // With two candidates neither is picked, as a link to the wrong debt would be worse than none.
  return another ? undefined : loan
}

function LoanRecordNote({ loan }: { loan: FinanceLoan | undefined }) {
  // Reached both when no debt matches and when more than one does, so the text claims only that it
  // isn't shown here.
  if (!loan)
    return <p className="small hint">The loan that came of it isn’t shown here. The Bank lists all of yours.</p>
  return <TextLink href={`/features/bank#${loanAnchorId(loan.id)}`}>View resulting loan record</TextLink>
}

function HistoryNote({ dm }: { dm: boolean }) {
  // Each seat is led to its own page: the DM to the reports, a player to their finances.
  const href = dm ? '/features/reports' : '/features/finances'
  return (
    <p className="small hint">
      No original transaction link was stored for this request.{' '}
      <TextLink href={href}>{dm ? 'Open Review Reports' : 'Open My Finances'}</TextLink>
    </p>
  )
}
