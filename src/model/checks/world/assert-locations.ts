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

const assertParticulars = remembered((particulars: object) => {
  parseOrRefuse(propertyParticularsSchema, particulars)
})

/** What listings and holdings have in common. */
interface Goods {
  readonly id: string
  readonly kind?: string
  readonly property?: object
  readonly locationId?: string
}

/** Only a property lies somewhere, and only at a place that exists. */
export function assertPropertyLocations(table: CampaignTable): void {
  const locations = knownLocations(table)
  const stores: readonly (readonly Goods[])[] = [table.listings, table.holdings]
  for (const { kind, property, locationId } of stores.flat()) {
    if (property) assertParticulars(property)
    must(
      locationId === undefined || (kind === 'property' && locations.has(locationId)),
      'A property refers to a missing location. The current campaign was not changed.',
    )
  }
}
