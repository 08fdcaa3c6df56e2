import { useLedgerActions, useLedgerValue } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import { readTradeEconomy } from '#model/records/trade/trade-economy.ts'
import { withRemedy } from '#model/rules/estates/remedies.ts'
import { reviewLink } from '#model/rules/review/review-queue.ts'
import type { ReviewCardProps } from '#shell/review/review-cards.ts'
import { ReviewDecisionCard } from '#shell/review/review-decision-card.tsx'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { OrderWords } from '../letters/order-words.tsx'

/** Goods that nobody could take in: they come again, or the DM gives them to their owner. */
export function DeliveryReview(props: ReviewCardProps) {
  const settle = useSettle()
  const shipment = useLedgerValue(({ journal }) =>
    findById(readPropertyOperations(journal.propertyOperations).shipments, props.row.id),
  )
  if (!shipment) return null
  const { id: shipmentId, message } = shipment
  const end = (action: 'retry' | 'return') => () =>
    settle({ kind: 'estate-shipment', shipmentId, action, override: action === 'return' })
  return (
    <ReviewDecisionCard
      {...props}
      label="Delivery"
      approveLabel="Retry delivery"
      onApprove={end('retry')}
      otherAnswers={[{ label: 'Retrieve goods', onAnswer: end('return') }]}
      receiptHref={reviewLink(props.row)}
      receiptLabel="View deliveries"
    >
      <p>{withRemedy(message)}</p>
    </ReviewDecisionCard>
  )
}

/** What a manager was to do again and again, and couldn't. */
export function OrderReview(props: ReviewCardProps) {
  const settle = useSettle()
  const shown = useLedgerValue(({ journal, stock }) => ({
    operations: readPropertyOperations(journal.propertyOperations),
    economy: readTradeEconomy(journal.tradeEconomy),
    stock,
  }))
  const order = shown && findById(shown.operations.standingOrders, props.row.id)
  if (!order) return null
  const end = (active: boolean) => () => settle({ kind: 'estate-order', before: order, order: { ...order, active } })
  return (
    <ReviewDecisionCard
      {...props}
      label="Standing order"
      approveLabel="Resume order"
      onApprove={end(true)}
      otherAnswers={[{ label: 'Leave it paused', onAnswer: end(false) }]}
      receiptHref={reviewLink(props.row)}
      receiptLabel="View orders"
    >
      <OrderWords of={order} names={shown} />
      <p>{withRemedy(order.receipt)}</p>
    </ReviewDecisionCard>
  )
}

/** Neither answer is a yes or a no to anybody. */
function useSettle() {
  const { command } = useLedgerActions()
  return async (sent: DeviceCommand) => ({ ...(await command(sent)), ended: 'resolved' as const })
}
