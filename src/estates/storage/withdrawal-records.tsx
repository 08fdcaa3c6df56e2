/*
 * Lists the withdrawal requests of one property, narrowed by who is looking. The filtered requests
 * drive both the name lookup in the ledger and the rendering, and the two are joined by position.
 * Requests that are still open carry decision forms, which send the actual answer.
 */
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { PropertyOperationsState } from '#model/records/estates/property-operations.ts'
import { useCurrentSeatId } from '../operations/use-current-seat-id.ts'
import { WorkState } from '../operations/work-state.tsx'
import { AskedAtProperty } from '../review/asked-at-property.tsx'
import { WithdrawalDecisionForm } from './withdrawal-decision-form.tsx'

interface WithdrawalRecordsProps {
  state: Pick<PropertyOperationsState, 'withdrawals'>
  propertyId: string
}

/** Who asked for stored goods, and what came of it. */
export function WithdrawalRecords({ state, propertyId }: WithdrawalRecordsProps) {
  const isDm = useSeat().role === 'dm'
  const seatId = useCurrentSeatId()
  // The DM gets the requests of everybody at this property, a player just those asked for from
  // their own seat.
  const requests = state.withdrawals.filter(
    (request) => request.propertyId === propertyId && (isDm || request.requestedBy === seatId),
  )
  // One entry per request in the same order, so that `names[index]` below belongs to
  // `requests[index]`. A holding or purse that is no longer found gets a general word instead.
  const names = useLedgerValue(({ holdings, purses }) =>
    requests.map(({ holdingId, purseId }) => ({
      lot: findById(holdings, holdingId)?.name ?? 'Stored item',
      recipient: findById(purses, purseId)?.name ?? 'Character',
    })),
  )
  return (
    <>
      {isDm && <AskedAtProperty kind="withdrawal" propertyId={propertyId} />}
      {requests.map((request, index) => {
        const { id, status, quantity, reason } = request
        // Skipping here rather than in the filter keeps `index` in step with `names`.
        if (isDm && status === 'pending') return null
        // An approved request can still be denied by the DM or cancelled. A player gets just the
        // cancellation.
        const isOpen = status === 'pending' || status === 'approved'
        return (
          <article key={id} className="work-record">
            <div className="work-record-body">
              <h5 className="work-name">
                Withdrawal: {quantity} × {names?.[index]?.lot}
                <WorkState state={status} />
              </h5>
              <p className="work-meta">
                Recipient: {names?.[index]?.recipient}. {reason}
              </p>
              {isOpen && (
                <div className="withdrawal-answers">
                  {isDm && <WithdrawalDecisionForm request={request} status="denied" />}
                  <WithdrawalDecisionForm request={request} status="cancelled" />
                </div>
              )}
            </div>
          </article>
        )
      })}
    </>
  )
}
