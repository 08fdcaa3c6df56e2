import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import { canAccessPropertyStorage } from '../../rules/estates/storage-access.ts'
import { ownPurses, seat, setting } from '../setting.ts'
import { viewPart } from '../viewing.ts'

/** The properties whose doors are open to the viewer. */
export const openProperties = viewPart(
  (viewing) => [setting(viewing), seat(viewing)],
  (table, actor): ReadonlySet<string> => {
    const operations = readPropertyOperations(table.journal.propertyOperations)
    const open = operations.sites.filter((site) => canAccessPropertyStorage(table, operations, site.propertyId, actor))
    return new Set(open.map(({ propertyId }) => propertyId))
  },
)

/** The properties that are the viewer's or open to the viewer. */
export const openLand = viewPart(
  (viewing) => [setting(viewing), ownPurses(viewing), openProperties(viewing)],
  ({ holdings }, own, open) => holdings.filter(({ id, purseId }) => own.has(purseId) || open.has(id)),
)

/** The purses that own the properties open to the viewer. */
export const openPropertyOwners = viewPart(
  (viewing) => [setting(viewing), openProperties(viewing)],
  ({ holdings }, open) => holdings.filter(({ id }) => open.has(id)).map(({ purseId }) => purseId),
)
