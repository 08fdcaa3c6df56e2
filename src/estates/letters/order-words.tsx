/*
 * Shows an order as a line addressed to its manager, with the wording left to `orderText`; a
 * manager no longer among the staff is called “the manager”.
 */
import { findById } from '#model/base/index-of-id.ts'
import type { ManagerOrder } from '#model/records/estates/manager-order.ts'
import { type OrderNames, orderText } from './order-text.ts'
import './letters.css'

interface OrderWordsProps {
  of: { managerId: string; order: ManagerOrder; budgetCopper: number }
  names: OrderNames
}

/** An order as it was written to the manager. */
export function OrderWords({ of, names }: OrderWordsProps) {
  const manager = findById(names.operations.staff, of.managerId)?.name ?? 'the manager'
  return (
    <p className="letter-words">
      <span>To {manager}:</span> {orderText(of.order, of.budgetCopper, names)}
    </p>
  )
}
