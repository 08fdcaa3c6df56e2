import { must } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import type { Vessel } from '../../records/fleet/vessel.ts'

/**
 * Refuses to let days pass over ships that this version can't carry on yet: they would stand still while the calendar
 * moves, and nobody could tell afterwards what they missed. With no days it is about hours of today.
 */
export function assertDaysCanPass({ journal }: CampaignTable, days: number): void {
  const { vessels, voyages, work } = readFleet(journal.fleet)
  const shipWork = new Set(work.map(({ jobId }) => jobId))
  const underWay = {
    'work on a ship': readPropertyOperations(journal.propertyOperations).jobs.some(
      (job) => shipWork.has(job.id) && goesOn(job),
    ),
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
