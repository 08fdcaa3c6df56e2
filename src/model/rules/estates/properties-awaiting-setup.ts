import { findById } from '../../base/index-of-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import type { PropertyTemplate } from '../../records/estates/property-template.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import type { Holding } from '../../records/items/holding.ts'

/** A bought property that nothing runs yet, and how its listing would have set it up. */
export interface PropertyAwaitingSetup {
  holding: Holding
  /** What it is probably to be run as. */
  template: PropertyTemplate | undefined
  /** They belong to that template, and to no other. */
  attachments: readonly string[]
}

type Table = Pick<CampaignTable, 'holdings' | 'listings' | 'journal'>

/** Tells of a property that was bought before its listing had a template, or while it was gone; nothing of others. */
export function setupAwaitedBy({ listings, journal }: Table, holding: Holding): PropertyAwaitingSetup | undefined {
  const { kind, quantity, deed, property } = holding
  if (kind !== 'property' || quantity < 1 || !deed?.listingId) return undefined
  const listing = findById(listings, deed.listingId)
  if (!listing?.estateTemplateKey && !isImportedPropertyId(deed.listingId)) return undefined
  if (isRun({ journal }, holding.id)) return undefined
  const { templates } = readPropertyOperations(journal.propertyOperations)
  const templateOf = (key: string | undefined) => templates.find((template) => template.key === key)
  const promised = templateOf(listing?.estateTemplateKey)
  const alike = templates.filter(({ propertyType }) => propertyType === property?.type)
  return {
    holding,
    template: promised ?? (alike.length === 1 ? alike[0] : undefined),
    attachments: promised ? (listing?.estateAttachments ?? []).filter((key) => templateOf(key)) : [],
  }
}

/** Whether a property has a record of how it is run, as a place or as a ship. */
export function isRun({ journal }: Pick<Table, 'journal'>, propertyId: string): boolean {
  const { sites } = readPropertyOperations(journal.propertyOperations)
  const { vessels, facilities } = readFleet(journal.fleet)
  return [sites, vessels, facilities].some((list) => list.some((record) => record.propertyId === propertyId))
}

/** Listings that came with an import of properties are known by their ids. */
export function isImportedPropertyId(id: string): boolean {
  return /-property-\d+$/.test(id)
}

export function isShipTemplate({ ship, shipyard }: PropertyTemplate): boolean {
  return ship !== undefined || shipyard !== undefined
}
