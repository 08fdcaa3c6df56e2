import type { EstateStaff } from '#model/records/estates/estate-staff.ts'
import type { StandingOrder } from '#model/records/estates/manager-order.ts'
import { chosenOrOnly } from '#ui/controls/chosen-or-only.ts'

interface Staffed {
  readonly staff: readonly EstateStaff[]
}

/** Whom the owner of a property or ship lets decide there. */
export function managersOf({ staff }: Staffed, propertyId: string): EstateStaff[] {
  return staff.filter((member) => member.propertyId === propertyId && member.manager && member.status === 'active')
}

/** A paused order as it goes on: where its manager has left, the next one takes it over. */
export function resumedOrder(operations: Staffed, order: StandingOrder): StandingOrder {
  const manager = chosenOrOnly(managersOf(operations, order.propertyId), '', order.managerId)
  return { ...order, managerId: manager?.id ?? order.managerId, active: true }
}
