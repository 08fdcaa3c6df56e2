import { useFinanceReadiness } from '#ledger/use-finance-readiness.ts'
import { useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { countOf } from '#model/base/text.ts'
import { useSettledRoom } from './connection/use-settled-room.ts'
import { TextLink } from './links/text-link.tsx'

interface FinanceReadinessNoticeProps {
  pendingDowntime?: boolean
  /** What can't change while days are prepared, where it is no repayment or financial plan. */
  waits?: string
}

/**
 * Stands above forms about money: why they have to wait, and what the room still doesn't have. That is read where the form
 * is; when it changes, the frame says it.
 */
export function FinanceReadinessNotice({ pendingDowntime = false, waits }: FinanceReadinessNoticeProps) {
  const { reason } = useFinanceReadiness(pendingDowntime, waits)
  const { joined, pending, live, mine } = useSettledRoom()
  const isDm = useSeat().role === 'dm'
  // The frame tells the DM of somebody else's turn, above every screen.
  const isTold = !useRoomLink().mine && isDm
  return (
    <>
      {reason && !isTold && (
        <p className="banner">
          {reason} {pendingDowntime && isDm && <TextLink href="/features/downtime">Review downtime</TextLink>}
        </p>
      )}
      {joined && pending > 0 && (
        <p className="banner">
          {countOf(pending, 'pending action')}.{' '}
          {live || !mine ? 'Check sync before repeating an action.' : 'Submit your turn to commit changes.'}{' '}
          <TextLink href="/share">Open Multiplayer</TextLink>
        </p>
      )}
    </>
  )
}
