import { formatCopper } from '#model/base/money/money-text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { FinanceLoan } from '#model/records/finance/finance-loan.ts'
import { decidedOutcome, waitingReviews } from '#model/rules/review/review-queue.ts'
import { loanAnchorId, loanRequestAnchorId } from '#shell/links/anchors.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { ReviewList } from '#shell/review/review-list.tsx'
import { useDenyReasons } from '#shell/review/use-deny-reasons.ts'
import { useReviewRows } from '#shell/review/use-review-rows.ts'

/** A payment or a loan that somebody asked for. */
export interface FinancialRequest {
  key: string
  kind: 'loan' | 'payment'
  id: string
  purseId: string
  who: string
  note: string
  copper: number
  status: 'pending' | 'approved' | 'denied'
}

interface RequestListProps {
  requests: readonly FinancialRequest[]
  table: CampaignTable
  dm: boolean
  /** Only tells of requests, beside another list that decides them. */
  readOnly: boolean
}

/** What the DM can decide stands as in every list of requests; all else is told in a line. */
export function RequestList({ requests, table, dm, readOnly }: RequestListProps) {
  const savedReasons = useDenyReasons()
  const { rows, mark } = useReviewRows(
    waitingReviews(table),
    ({ key }) => key,
    (row) => decidedOutcome(table, row),
  )
  const decidable = dm && !readOnly ? rows.filter((row) => requests.some(({ key }) => key === row.key)) : []
  const told = requests.filter(({ key }) => !decidable.some((row) => row.key === key))
  return (
    <>
      {decidable.length > 0 && <ReviewList rows={decidable} mark={mark} savedReasons={savedReasons} />}
      {told.length > 0 && (
        <ul className="lines">
          {told.map((request) => (
            <RequestLine key={request.key} request={request} table={table} dm={dm} />
          ))}
        </ul>
      )}
    </>
  )
}

const statusTexts = { pending: 'Pending', approved: 'Approved', denied: 'Denied' }

interface RequestLineProps {
  request: FinancialRequest
  table: CampaignTable
  dm: boolean
}

function RequestLine({ request, table, dm }: RequestLineProps) {
  const { kind, id, who, copper, note, status } = request
  return (
    <li id={kind === 'loan' ? loanRequestAnchorId(id) : undefined} className="scroll-mt-24 py-2">
      <div>
        <p className="font-semibold">
          {kind === 'loan' ? 'Loan' : 'Payment'} · {who} · {formatCopper(copper)}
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
  const [loan, another] = (journal.finance?.loans ?? []).filter(
    (candidate) => candidate.sourceLoanId === id && candidate.purseId === purseId,
  )
  return another ? undefined : loan
}

function LoanRecordNote({ loan }: { loan: FinanceLoan | undefined }) {
  if (!loan)
    return (
      <p className="small hint">
        The original loan record link is unavailable. Your authorized Bank history remains available.
      </p>
    )
  return (
    <AppLink href={`/features/bank#${loanAnchorId(loan.id)}`} className="link">
      View resulting loan record
    </AppLink>
  )
}

function HistoryNote({ dm }: { dm: boolean }) {
  const href = dm ? '/features/reports' : '/features/finances'
  return (
    <p className="small hint">
      No original transaction link was stored for this request.{' '}
      <AppLink href={href} className="link">
        Open authorized financial history
      </AppLink>
    </p>
  )
}
