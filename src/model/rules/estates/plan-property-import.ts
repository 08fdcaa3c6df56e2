/*
 * Turns a property document and the DM's choices into lists of records to add, without writing
 * them anywhere. Owners are checked first, then places get their ids, then definitions are
 * compared with the stored ones, and last each top property becomes a listing, or a holding with
 * its site. Properties that lie in others get no record: their template keys go to the property at
 * the top. A refusal at any step ends the planning, so no partial plan is returned.
 */
import { sameCanonical } from '../../base/canonical-json.ts'
import { derivedId } from '../../base/derived-id.ts'
import { findById } from '../../base/index-of-id.ts'
import { ownField } from '../../base/own-field.ts'
import { must, refuse } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { ImportedProperty, PropertyImportDocument } from '../../records/estates/import/property-import-document.ts'
import { topProperty } from '../../records/estates/import/property-import-faults.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import type { PropertyMaterial } from '../../records/estates/property-recipe.ts'
import type { PropertySite } from '../../records/estates/property-site.ts'
import type { PropertyTemplate } from '../../records/estates/property-template.ts'
import type { Holding } from '../../records/items/holding.ts'
import { type MarketLocation, marketLocationKinds } from '../../records/places/market-location.ts'
import { readMarket } from '../../records/places/market-state.ts'
import type { Listing } from '../../records/trade/listing.ts'
import { newPropertySite } from './setup-purchased-property.ts'

/** What the DM chose for a document's keys. */
interface PropertyImportChoices {
  /** The purse of each owner. */
  owners: Readonly<Record<string, string>>
  /** The location that a place already is; without one, the place is created. */
  locations: Readonly<Record<string, string>>
}

/** What an import adds to the campaign; it changes nothing that is there. */
interface PropertyImportPlan {
  holdings: Holding[]
  /**
   * One for each planned holding, under the same property id; listings get none.
   */
  sites: PropertySite[]
  listings: Listing[]
  locations: MarketLocation[]
  materials: PropertyMaterial[]
  templates: PropertyTemplate[]
}

/** Plans an import whose new records take ids that begin with `importId`, or refuses it. */
export function planPropertyImport(
  table: CampaignTable,
  document: PropertyImportDocument,
  { owners, locations: chosenPlaces }: PropertyImportChoices,
  importId: string,
): PropertyImportPlan {
  // A key that the DM left unmapped matches no purse and is refused here, as is a purse of another
  // kind.
  for (const { key, kind, label } of document.ownerBindings) {
    const isMapped = table.purses.some((purse) => purse.id === ownField(owners, key) && purse.kind === kind)
    must(isMapped, `Map “${label}” to an existing ${kind} account.`)
  }
  const places = planPlaces(table, document, chosenPlaces, importId)
  const operations = readPropertyOperations(table.journal.propertyOperations)
  const plan: PropertyImportPlan = {
    holdings: [],
    sites: [],
    listings: [],
    locations: places.created,
    materials: newDefinitions(
      document.materials,
      operations.materials,
      (key) => `Material key “${key}” already has another definition. Rename the imported key.`,
    ),
    templates: newDefinitions(
      document.templates,
      operations.templates,
      (key) => `Template key “${key}” already exists with different rules. Rename the imported key.`,
    ),
  }

  const attachments = attachedTemplates(document.properties)
  const tops = document.properties.filter((property) => property.parentPropertyKey === undefined)
  // Listings and holdings share this count, so their ids can't clash: a listing first and a
  // holding second end in `-property-0` and `-property-1`. The order of the document therefore
  // decides the ids.
  for (const [place, property] of tops.entries()) {
    // Looked up in the document and not in the plan, which leaves out a template that the campaign
    // already has.
    const template = document.templates.find(({ key }) => key === property.templateKey)
    const locationId = places.ids.get(property.locationKey)
    if (!template || locationId === undefined) refuse(`Missing template or location for ${property.key}.`)
    const common = {
      id: derivedId(importId, `-property-${place}`),
      name: property.name,
      kind: 'property' as const,
      quantity: 1,
      notes: property.notes,
      locationId,
      property: { type: template.propertyType, condition: property.condition },
    }
    const attached = attachments.get(property.key) ?? []
    // A listing has no site to keep its templates, so it carries their keys itself.
    if (property.recordKind === 'listing') {
      plan.listings.push({
        ...common,
        copper: property.priceCopper ?? 0,
        status: property.status,
        estateTemplateKey: template.key,
        ...(attached.length > 0 && { estateAttachments: attached }),
      })
    } else {
      const purseId = ownField(owners, property.ownerKey ?? '') ?? refuse(`Invalid holding fields for ${property.key}.`)
      plan.holdings.push({ ...common, purseId, unitCopper: property.valueCopper ?? 0 })
      // The fields after the spread replace those of the new site, so they must stay below it.
      plan.sites.push({
        ...newPropertySite(common.id, template, attached, findById(table.purses, purseId)),
        // It runs nothing until the DM has looked at it.
        enabled: false,
        notes: 'Imported configuration awaiting DM activation.',
      })
    }
  }
  return plan
}

/** The ids of a document's places, and those of them that are new. Outer places come first: others lie in them. */
function planPlaces(
  table: CampaignTable,
  document: PropertyImportDocument,
  choices: PropertyImportChoices['locations'],
  importId: string,
): { ids: ReadonlyMap<string, string>; created: MarketLocation[] } {
  const market = readMarket(table.journal.market)
  const ids = new Map<string, string>()
  const created: MarketLocation[] = []
  // Places are numbered before they are sorted by kind, so an id follows the place's position in
  // the document. The third one gets `-place-2` even if it is handled first, and a place that is
  // mapped to an existing location leaves a gap.
  const entries = [...document.locations.entries()]
  for (const [index, { key, kind, name, parentKey }] of marketLocationKinds.flatMap((wanted) =>
    entries.filter(([, location]) => location.kind === wanted),
  )) {
    // Finds only parents that were handled before. With inner places first, a child would get null
    // here and lose its parent.
    const parentId = parentKey === null ? null : (ids.get(parentKey) ?? null)
    const known = ownField(choices, key)
    if (known !== undefined) {
      const location = market.locations.find((candidate) => candidate.id === known)
      // An unknown id fails on the kind, before its parent is read. The parent must be the one
      // resolved above, so a place inside one that is newly created can't be mapped to a location
      // that lies elsewhere.
      must(location?.kind === kind && location.parentId === parentId, `Review the location mapping for ${name}.`)
      ids.set(key, known)
      continue
    }
    const id = derivedId(importId, `-place-${index}`)
    created.push({ id, kind, name, parentId, description: 'Imported property location' })
    ids.set(key, id)
  }
  return { ids, created }
}

/** A definition that the campaign has under the same key must be the very same: nothing stored is overwritten. */
function newDefinitions<T extends { key: string }>(
  imported: readonly T[],
  stored: readonly T[],
  conflict: (key: string) => string,
): T[] {
  const byKey = new Map(stored.map((definition) => [definition.key, definition]))
  // The filter also checks: an equal definition is dropped, a different one under the same key
  // refuses the whole import, and a new key stays. With `a` stored and `a` and `b` imported, only
  // `b` is returned if both `a` are equal.
  return imported.filter((definition) => {
    const known = byKey.get(definition.key)
    must(!known || sameCanonical(known, definition), conflict(definition.key))
    return !known
  })
}

/** The templates of the buildings on each parcel, by the parcel's key. */
function attachedTemplates(properties: readonly ImportedProperty[]): ReadonlyMap<string, string[]> {
  const byKey = new Map(properties.map((property) => [property.key, property]))
  const attached = new Map<string, string[]>()
  for (const property of properties) {
    const top = property.parentPropertyKey === undefined ? undefined : topProperty(property, byKey)
    // Keys stay in document order and repeat: two buildings of template `barn` on a parcel give it
    // `barn` twice. A parcel without buildings has no entry, which the caller reads as an empty
    // list.
    if (top) attached.set(top.key, [...(attached.get(top.key) ?? []), property.templateKey])
  }
  return attached
}
