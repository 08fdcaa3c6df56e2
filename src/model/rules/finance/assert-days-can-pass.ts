import { must } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { isOpenServiceOrder } from '../../records/places/service-order.ts'

/**
 * Refuses to let days pass over work that this version can't carry on yet: it would stand still while the calendar moves,
 * and nobody could tell afterwards what it missed.
 */
export function assertDaysCanPass({ journal }: CampaignTable): void {
  const { jobs = [], staff = [], letters = [], standingOrders = [] } = journal.propertyOperations ?? {}
  const underWay = {
    'a property project': jobs.some((job) => job.status === 'active'),
    'hired staff': staff.some((member) => member.status === 'active'),
    'a letter on its way': letters.some((letter) => letter.status === 'in-transit'),
    'a standing order': standingOrders.some((order) => order.active),
    'a voyage': journal.fleet?.voyages.some((voyage) => voyage.status === 'active') ?? false,
    'a service order': journal.services?.orders.some(isOpenServiceOrder) ?? false,
  }
  const open = Object.entries(underWay).find(([, isOpen]) => isOpen)
  must(!open, `This version can't let days pass over ${open?.[0]} yet. Settle, pause or cancel it first.`)
}
