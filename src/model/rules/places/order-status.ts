import type { ServiceOrder } from '../../records/places/service-order.ts'

const longestHistory = 50

/** Moves an order on and tells its customer; a long history keeps how it began. */
export function setOrderStatus(order: ServiceOrder, status: ServiceOrder['status'], note: string, at: number): void {
  order.status = status
  order.message = note
  if (order.history.length < longestHistory) order.history.push({ at, status, note })
}
