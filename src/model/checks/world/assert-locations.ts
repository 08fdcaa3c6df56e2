/*
 * Refuses a table in which a shop, a listing or a holding names a place that the market doesn't
 * have. Both exported checks take the places from `knownLocations`. Goods are first reduced to the
 * place ids they name, a step that needs nothing but the list itself, and those ids are then
 * compared with the table's places.
 */
import { must, parseOrRefuse } from '../../base/refusal.ts'
import { remembered } from '../../base/remembered.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { propertyParticularsSchema } from '../../records/property/property-particulars.ts'
import { knownLocations } from './campaign-index.ts'

export function assertShopLocations(table: CampaignTable): void {
  const locations = knownLocations(table)
  must(
    table.shops.every((shop) => !shop.locationId || locations.has(shop.locationId)),
    'A shop refers to a missing location. The current campaign was not changed.',
  )
}

/** What listings and holdings have in common. */
interface Goods {
  readonly id: string
  readonly kind?: string
  readonly property?: object
  readonly locationId?: string
}

const missingLocation = 'A property refers to a missing location. The current campaign was not changed.'

const assertParticulars = remembered((particulars: object) => {
  parseOrRefuse(propertyParticularsSchema, particulars)
})

/** The places that a store's properties name. */
const propertyLocations = remembered((goods: readonly Goods[]) => {
  const placed: string[] = []
  for (const { kind, property, locationId } of goods) {
    if (property) assertParticulars(property)
    // Goods without a place pass whatever their kind. Goods with one must be a property, so a rope
    // at `coast` is refused on the next line even though `coast` exists.
    if (locationId === undefined) continue
    must(kind === 'property', missingLocation)
    placed.push(locationId)
  }
  return placed
})

/** Only a property lies somewhere, and only at a place that exists. */
export function assertPropertyLocations(table: CampaignTable): void {
  const locations = knownLocations(table)
  for (const goods of [table.listings, table.holdings])
    must(
      propertyLocations(goods).every((id) => locations.has(id)),
      missingLocation,
    )
}
