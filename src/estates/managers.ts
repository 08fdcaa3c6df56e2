import type { EstateStaff } from '#model/records/estates/estate-staff.ts'
import { findById } from '#model/base/index-of-id.ts'
import { dutyFor, type StandingOrder } from '#model/records/estates/manager-order.ts'

interface Staffed {
  readonly staff: readonly EstateStaff[]
}

/** Whom the owner of a property or ship lets decide there. */
export function managersOf({ staff }: Staffed, propertyId: string): EstateStaff[] {
  return staff.filter((member) => member.propertyId === propertyId && member.manager && member.status === 'active')
}

/** A paused order as it goes on: where its manager has left, the next one takes it over who may do such a thing. */
export function resumedOrder(operations: Staffed, order: StandingOrder): StandingOrder {
  const managers = managersOf(operations, order.propertyId)
  const duty = dutyFor[order.order.kind]
  const next =
    findById(managers, order.managerId) ?? managers.find(({ duties }) => duties.includes(duty)) ?? managers[0]
  return { ...order, managerId: next?.id ?? order.managerId, active: true }
}
