import type { PropertyOperationsState } from '#model/records/estates/property-operations.ts'
import type { PropertySite } from '#model/records/estates/property-site.ts'
import type { Holding } from '#model/records/items/holding.ts'

/** What each part of a property's screen is about. */
export interface PropertyPart {
  holding: Holding
  site: PropertySite
  state: PropertyOperationsState
}
