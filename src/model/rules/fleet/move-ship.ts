import { refuse } from '../../base/refusal.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import { isUnderWork } from '../../records/estates/property-job.ts'
import type { Vessel } from '../../records/fleet/vessel.ts'
import type { EstateWork } from '../estates/estate-work.ts'
import { groupShipId } from '../party/group-members.ts'
import { activeGroups } from '../party/party-groups.ts'
import { storePlacement } from '../party/store-placement.ts'
import { aboardPositions } from './ship-records.ts'

/**
 * Where ships, and whoever is aboard, are under change. Who is aboard, and with which group, is read from the table. Passing
 * days write to copies of the fleet's ships and of the world's places, people and groups.
 */
export interface FleetWork {
  readonly table: CampaignTable
  readonly draft: Pick<TableDraft, 'purses' | 'journal'>
  readonly goods: Pick<EstateWork['goods'], 'find'>
}

interface Port {
  locationId: string
  /** The berth; none where the ship lies at anchor. */
  facilityId: string | null
}

/**
 * Takes a ship to a port, or out to sea, with everyone aboard: the one way in which it departs, arrives and is teleported.
 * Its cargo is wherever the ship is.
 */
export function moveShip({ table, draft, goods }: FleetWork, vessel: Vessel, port: Port | null): void {
  const { propertyId } = vessel
  const locationId = port?.locationId ?? null
  Object.assign(vessel, {
    mode: port ? 'docked' : 'sailing',
    facilityId: port?.facilityId ?? null,
  } satisfies Partial<Vessel>)
  const ship = goods.find(propertyId) ?? refuse('This ship is missing.')
  if (locationId === null) delete ship.locationId
  else ship.locationId = locationId

  for (const position of aboardPositions(table, propertyId)) storePlacement({ draft }, { ...position, locationId })
  for (const { id } of activeGroups(table)) {
    const group = groupShipId(table, id) === propertyId && draft.journal.world?.groups?.find((one) => one.id === id)
    if (!group) continue
    group.locationId = locationId
    delete group.position
  }
}

/** Work on a ship stops where it leaves the yard, until somebody has looked at it. */
export function pauseShipWork(
  { table, operations }: Pick<EstateWork, 'table' | 'operations'>,
  propertyId: string,
  message: string,
): void {
  const work = table.journal.fleet?.work.filter((one) => one.propertyId === propertyId && !one.applied) ?? []
  const jobIds = new Set(work.map(({ jobId }) => jobId))
  for (const job of operations.jobs)
    if (jobIds.has(job.id) && isUnderWork(job)) Object.assign(job, { status: 'paused', message, held: true })
}
