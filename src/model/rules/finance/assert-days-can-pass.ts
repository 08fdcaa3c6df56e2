import { must } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import { parseFinance } from '../../records/finance/finance-state.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import type { Vessel } from '../../records/fleet/vessel.ts'

/**
 * Refuses to let days pass over work that this version can't carry on yet: it would stand still while the calendar moves,
 * and nobody could tell afterwards what it missed. With no days it is about hours of today, for which only properties and
 * ships work.
 */
export function assertDaysCanPass({ journal }: CampaignTable, days: number): void {
  const lastDay = parseFinance(journal.finance).day + days
  const { jobs, shipments, letters, standingOrders } = readPropertyOperations(journal.propertyOperations)
  const { vessels, voyages } = readFleet(journal.fleet)
  const arrives = ({ status, dueDay }: { status: string; dueDay: number }) =>
    status === 'in-transit' && dueDay <= lastDay
  const underWay = {
    'a property project': jobs.some(goesOn),
    'a delivery': shipments.some(arrives),
    'a letter to a manager': letters.some(arrives),
    'a standing order': standingOrders.some((order) => order.active && order.nextDay <= lastDay),
    'a voyage': voyages.some(goesOn),
    'a ship that costs money every day': vessels.some(hasRunningCosts),
  }
  const open = Object.entries(underWay).find(([, isOpen]) => isOpen)
  must(
    !open,
    `This version can’t let ${days > 0 ? 'days' : 'hours'} pass over ${open?.[0]} yet. Settle, pause or cancel it first.`,
  )
}

/** What is blocked is tried again every day. */
function goesOn({ status }: { status: string }): boolean {
  return status === 'active' || status === 'blocked'
}

function hasRunningCosts(ship: Vessel): boolean {
  const { mode, facilityId, arrearsCopper, sailingCopper, dockedCopper, storedCopper } = ship
  const rate = mode === 'sailing' ? sailingCopper : mode === 'docked' ? dockedCopper : storedCopper
  return rate > 0 || arrearsCopper > 0 || facilityId !== null
}
