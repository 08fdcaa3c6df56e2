import { useLocation } from '@tanstack/react-router'
import { type ReactNode, useState } from 'react'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { GroupMoves } from '#party/groups/group-moves.tsx'
import { FinanceReadinessNotice } from '#shell/finance-readiness-notice.tsx'
import { loanRequestAnchorId } from '#shell/links/anchors.ts'
import { JourneyRequests } from '#tabletop/travel/journey-requests.tsx'
import { Button } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { SearchField } from '#ui/controls/search-field.tsx'
import { Select } from '#ui/controls/select.tsx'
import { FilterLine } from '#ui/lists/filter-line.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { PaymentRequestForm } from './payment-request-form.tsx'
import { type FinancialRequest, RequestList } from './request-list.tsx'

const noFilter = { query: '', status: 'all', kind: 'all' } as const
type Filter = { query: string; status: 'all' | 'pending' | 'decided'; kind: 'all' | 'loan' | 'payment' }

/** What this seat may see: loans in their order, then payments, the latest first. */
function requestsIn(table: CampaignTable, isOpen: (purseId: string) => boolean): FinancialRequest[] {
  const { loans, purses, journal } = table
  const nameOf = (id: string) => purses.find((purse) => purse.id === id)?.name ?? 'A character'
  return [
    ...loans.map((loan) => ({ ...loan, kind: 'loan' as const, who: loan.purseName })),
    ...journal.requests
      .toSorted((a, b) => b.at - a.at)
      .map((payment) => ({ ...payment, kind: 'payment' as const, who: nameOf(payment.purseId) })),
  ]
    .filter(({ purseId }) => isOpen(purseId))
    .map(({ kind, id, purseId, who, note, copper, status }) => {
      return { key: `${kind}:${id}`, kind, id, purseId, who, note, copper, status }
    })
}

interface FinancialRequestsProps {
  /** Beside a list of all that waits: only what was decided. */
  reviewOnly?: boolean
  /** The requests of other parts of the application. */
  children?: ReactNode
}

/** The payments and loans that players ask for: the DM decides them, players follow theirs. */
export function FinancialRequests(props: FinancialRequestsProps) {
  const table = useLedgerValue((whole) => whole)
  return table && <Requests {...props} table={table} />
}

interface RequestsProps extends FinancialRequestsProps {
  table: CampaignTable
}

function Requests({ table, reviewOnly = false, children }: RequestsProps) {
  const seat = useSeat()
  const { role, purseIds } = seat
  const dm = role === 'dm'
  const hash = useLocation({ select: (location) => location.hash })
  const [filter, setFilter] = useState<Filter>(noFilter)
  const change = (part: Partial<Filter>) => setFilter((last) => ({ ...last, ...part }))
  const all = requestsIn(table, (purseId) => dm || purseIds.includes(purseId))
  const pending = all.filter(({ status }) => status === 'pending').length
  const isAddressed = all.some(({ kind, id }) => kind === 'loan' && loanRequestAnchorId(id) === hash)
  const [shownHash, setShownHash] = useState('')
  useAddressed(isAddressed ? hash : undefined)
  if (isAddressed && shownHash !== hash) {
    // What a link leads to must not be hidden by a filter.
    setShownHash(hash)
    setFilter(noFilter)
  }
  const wanted = filter.query.trim().toLowerCase()
  const shown = all.filter(
    ({ kind, status, note, who }) =>
      !(reviewOnly && status === 'pending') &&
      (filter.kind === 'all' || filter.kind === kind) &&
      (filter.status === 'all' || (filter.status === 'pending') === (status === 'pending')) &&
      `${note} ${who} ${status}`.toLowerCase().includes(wanted),
  )
  const title = !dm
    ? 'My payment and loan requests'
    : reviewOnly
      ? 'Payment & loan history'
      : 'Payments & loans awaiting approval'

  return (
    <FoldSection
      title={`${title} · ${pending} pending`}
      anchorId={reviewOnly ? 'review-history' : 'review-inbox'}
      defaultOpen
      reveal={isAddressed}
    >
      <div className="grid gap-4">
        <h2 className="read-aloud">{title}</h2>
        <p className="small hint">
          {dm
            ? 'Review character spending requests and loan applications. Approving a payment deducts the requested coins from that character’s account; approving a loan credits their account.'
            : 'Ask the DM to approve spending from your character’s account. Coins are deducted when the DM approves your payment. Your loan applications and their original decisions remain in this history.'}{' '}
          Permitted shop purchases use Buy in the Market.
        </p>
        <FinanceReadinessNotice />
        {!reviewOnly && (
          <>
            <JourneyRequests table={table} seat={seat} />
            <GroupMoves table={table} />
          </>
        )}
        {children}
        {all.length > 0 && <Filters filter={filter} onChange={change} />}
        <p className="small hint" role="status">
          {reviewOnly
            ? `${shown.length} decided requests shown. Pending requests are in the queue above.`
            : `${shown.length} of ${all.length} requests shown. ${pending} still need DM review; filters do not change their status.`}
        </p>
        {dm && !reviewOnly && pending === 0 && <p>No payments or loans need approval.</p>}
        <RequestList requests={shown} table={table} dm={dm} readOnly={reviewOnly} />
        {all.length > 0 && shown.length === 0 && (
          <p className="hint">No requests match. Clear request filters to see the complete authorized history.</p>
        )}
        {!reviewOnly && (
          <PaymentRequestForm purses={table.purses.filter(({ id }) => dm || purseIds.includes(id))} dm={dm} />
        )}
      </div>
    </FoldSection>
  )
}

function Filters({ filter, onChange }: { filter: Filter; onChange: (part: Partial<Filter>) => void }) {
  return (
    <FilterLine
      search={
        <SearchField
          label="Search financial requests"
          placeholder="Find a request, account or decision"
          value={filter.query}
          onChange={({ currentTarget }) => onChange({ query: currentTarget.value })}
        />
      }
    >
      <Select
        aria-label="Financial request status"
        value={filter.status}
        onChange={({ currentTarget }) => onChange({ status: currentTarget.value as Filter['status'] })}
      >
        <option value="all">All request history</option>
        <option value="pending">Pending DM review</option>
        <option value="decided">Decided requests</option>
      </Select>
      <Select
        aria-label="Financial request type"
        value={filter.kind}
        onChange={({ currentTarget }) => onChange({ kind: currentTarget.value as Filter['kind'] })}
      >
        <option value="all">Loans and payments</option>
        <option value="loan">Loan applications</option>
        <option value="payment">Payment requests</option>
      </Select>
      <Button variant="ghost" onClick={() => onChange(noFilter)}>
        Clear request filters
      </Button>
    </FilterLine>
  )
}
