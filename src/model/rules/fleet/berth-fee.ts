import type { ShipFacility } from '../../records/fleet/ship-facility.ts'
import type { Vessel } from '../../records/fleet/vessel.ts'
import type { Holding } from '../../records/items/holding.ts'

const fees = { docked: 'dockCopper', 'dry-storage': 'dryCopper', shipyard: 'yardCopper' } as const

interface Berthed {
  mode: Vessel['mode']
  ship: Pick<Holding, 'purseId'>
  findProperty: (id: string) => Pick<Holding, 'purseId'> | undefined
}

/** What a dock or yard takes of a ship each day: nothing at sea, nor of its owner's own ships. */
export function berthFee(facility: ShipFacility | undefined, { mode, ship, findProperty }: Berthed): number {
  if (!facility || mode === 'sailing') return 0
  const ownerId = facility.propertyId === null ? undefined : findProperty(facility.propertyId)?.purseId
  return ownerId === ship.purseId ? 0 : facility[fees[mode]]
}
