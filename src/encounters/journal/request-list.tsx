import type { ReactNode } from 'react'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { FinanceLoan } from '#model/records/finance/finance-loan.ts'
import { waitingReviews } from '#model/rules/review/review-queue.ts'
import { useShellSlots } from '#shell/frame/shell-slots.ts'
import { loanAnchorId, loanRequestAnchorId } from '#shell/links/anchors.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { ReviewList } from '#shell/review/review-list.tsx'
import { useDenyReasons } from '#shell/review/use-deny-reasons.ts'

/** A payment or a loan that somebody asked for. */
export interface FinancialRequest {
  key: string
  kind: 'loan' | 'payment'
  id: string
  who: string
  note: string
  copper: number
  status: 'pending' | 'approved' | 'denied'
}

interface RequestListProps {
  requests: readonly FinancialRequest[]
  table: CampaignTable
  dm: boolean
}

/** What the DM can decide stands as in every list of requests; all else is told in a line. */
export function RequestList({ requests, table, dm }: RequestListProps) {
  const savedReasons = useDenyReasons()
  const queue = waitingReviews(table)
  const waiting = dm ? queue.filter((row) => requests.some(({ key }) => key === row.key)) : []
  const told = requests.filter(({ key }) => !waiting.some((row) => row.key === key))
  return (
    <>
      {waiting.length > 0 && (
        <ReviewList
          rows={waiting.map((item) => ({ key: item.key, item, decided: undefined }))}
          mark={() => {}}
          savedReasons={savedReasons}
        />
      )}
      {told.length > 0 && (
        <ul className="lines">
          {told.map((request) => (
            <RequestLine key={request.key} request={request} loans={table.journal.finance?.loans ?? []} dm={dm} />
          ))}
        </ul>
      )}
    </>
  )
}

const statusTexts = { pending: 'Pending', approved: 'Approved', denied: 'Denied' }

interface RequestLineProps {
  request: FinancialRequest
  loans: readonly FinanceLoan[]
  dm: boolean
}

function RequestLine({ request: { kind, id, who, copper, note, status }, loans, dm }: RequestLineProps) {
  return (
    <li id={kind === 'loan' ? loanRequestAnchorId(id) : undefined} className="scroll-mt-24 py-2">
      <div>
        <p className="font-semibold">
          {kind === 'loan' ? 'Loan' : 'Payment'} · {who} · {formatCopper(copper)}
        </p>
        <p>
          {note} · <strong>{statusTexts[status]}</strong>
        </p>
        {status === 'approved' && (
          <p className="small hint">
            {kind === 'loan' ? <LoanRecordLink requestId={id} loans={loans} /> : <HistoryLink dm={dm} />}
          </p>
        )}
      </div>
    </li>
  )
}

function LoanRecordLink({ requestId, loans }: { requestId: string; loans: readonly FinanceLoan[] }): ReactNode {
  const [loan, other] = loans.filter(({ sourceLoanId }) => sourceLoanId === requestId)
  if (!loan || other)
    return 'The original loan record link is unavailable. Your authorized Bank history remains available.'
  return (
    <AppLink href={`/features/bank#${loanAnchorId(loan.id)}`} className="link">
      View resulting loan record
    </AppLink>
  )
}

function HistoryLink({ dm }: { dm: boolean }) {
  const { hasScreen } = useShellSlots()
  const href = dm ? '/features/reports' : '/features/finances'
  return (
    <>
      No original transaction link was stored for this request.{' '}
      {hasScreen(href) && (
        <AppLink href={href} className="link">
          Open authorized financial history
        </AppLink>
      )}
    </>
  )
}
