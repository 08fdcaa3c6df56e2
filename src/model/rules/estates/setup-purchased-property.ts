/*
 * Turns a bought holding into a working property by adding records to the draft in place: a site
 * for each, and a vessel or a yard where the template has them. The records find their way back to
 * the holding by its id, so it needs its final id, purse and location beforehand. A yard without a
 * location is refused only after the site was pushed, so a refused draft must not be kept.
 */
import { derivedId } from '../../base/derived-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { TableDraft } from '../../records/campaign-table.ts'
import { emptyPropertyOperations } from '../../records/estates/property-operations.ts'
import type { PropertySite } from '../../records/estates/property-site.ts'
import type { PropertyTemplate } from '../../records/estates/property-template.ts'
import { emptyFleet } from '../../records/fleet/fleet-state.ts'
import type { Holding } from '../../records/items/holding.ts'
import type { Listing } from '../../records/trade/listing.ts'
import { accessUnder } from './storage-access.ts'

export function newPropertySite(
  propertyId: string,
  template: PropertyTemplate,
  attachments: readonly string[],
  owner?: Pick<Purse, 'kind'>,
): PropertySite {
  // A ship's cargo weight goes before the storage's capacity, and a capacity of 0 stays 0; null is
  // left only where neither is given.
  return {
    propertyId,
    templateKey: template.key,
    enabled: true,
    access: accessUnder(owner, template.storage?.defaultAccess),
    accessPurseIds: [],
    capacityWeight: template.ship?.stats.cargoWeight ?? template.storage?.capacityWeight ?? null,
    completedTemplates: [...attachments],
    notes: '',
  }
}

/** Sets a bought property up as its listing promised; a listing without a template promises nothing. */
export function setupPurchasedProperty(
  draft: TableDraft,
  holding: Holding,
  listing: Pick<Listing, 'estateTemplateKey' | 'estateAttachments'>,
): void {
  if (!listing.estateTemplateKey) return
  // Site and vessel are keyed by the holding's id, so two parcels in one holding would have to
  // share them. Listings without a template have returned already and may sell several.
  must(
    holding.quantity === 1,
    "Acquire an operating property's legal parcel one at a time. Each parcel receives its own deed and operating record.",
  )
  draft.journal.propertyOperations ??= emptyPropertyOperations()
  const operations = draft.journal.propertyOperations
  const template =
    operations.templates.find(({ key }) => key === listing.estateTemplateKey) ??
    refuse("This listing's property template is missing; ask the DM to repair it before purchase.")
  const owner = draft.purses.find(({ id }) => id === holding.purseId)
  operations.sites.push(newPropertySite(holding.id, template, listing.estateAttachments ?? [], owner))
  createFleetRecords(draft, holding, template)
}

/** A property may be a ship, a shipyard or both. */
function createFleetRecords(draft: TableDraft, holding: Holding, { ship, shipyard }: PropertyTemplate): void {
  // Leaving first keeps a plain house from starting a fleet in the journal.
  if (!ship && !shipyard) return
  draft.journal.fleet ??= emptyFleet()
  const { vessels, facilities } = draft.journal.fleet
  // The template's fields are spread first, so that the ship's own state below wins over them.
  if (ship)
    vessels.push({
      ...ship,
      propertyId: holding.id,
      mode: 'docked',
      facilityId: null,
      installed: [],
      arrearsCopper: 0,
      expenseRemainder: 0,
      dmNotes: '',
    })
  if (shipyard)
    facilities.push({
      ...shipyard,
      id: derivedId(`yard-${holding.id}`),
      propertyId: holding.id,
      name: holding.name,
      locationId: holding.locationId ?? refuse('A shipyard purchase requires a location.'),
      public: false,
      accessPurseIds: [],
    })
}
