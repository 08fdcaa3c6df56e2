/*
 * Lists the properties that the viewer can get into and that lie at the group's place or around
 * it.
 */
import { findById } from '../../base/index-of-id.ts'
import { propertiesOf } from '../estates/storage-access.ts'
import type { HereRow, Surroundings } from './place-service-row.ts'

export function propertiesHere({ table, viewer, placeIds }: Surroundings): HereRow[] {
  const ownerName = (purseId: string) => {
    // Must come before the role check: a DM who holds the purse reads "Your property", while other
    // owners are named.
    if (viewer.purseIds.includes(purseId)) return 'Your property'
    return viewer.role === 'dm' ? (findById(table.purses, purseId)?.name ?? 'Property') : 'You have access'
  }
  return propertiesOf(table, viewer)
    .filter(({ locationId }) => placeIds.has(locationId ?? ''))
    .map(({ id, name: label, purseId }) => ({
      reference: { kind: 'property', id },
      label,
      group: 'services',
      kind: 'Property',
      detail: ownerName(purseId),
      action: 'Open',
      dmOnly: false,
    }))
}
