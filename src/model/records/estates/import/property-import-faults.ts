/*
 * Gathers every contradiction between the lists of an import document as sentences, and an empty
 * list means that there are none. Each check looks keys up in sets and maps built from the whole
 * document, so the order of entries within a list doesn't matter. No check stops another, which is
 * why each one has to cope with keys that lead nowhere. `topProperty` walks from a property up
 * through its parents and serves the check of attached buildings.
 */
import { allDistinct } from '../../fields.ts'
import { fitsInPlace } from '../../places/market-location.ts'
import type { PropertyTemplate } from '../property-template.ts'
import type { ImportedProperty, PropertyImportDocument } from './property-import-document.ts'

/** Everything in a document that doesn't fit together, so that its author can mend it in one go. */
export function propertyImportFaults(document: PropertyImportDocument): string[] {
  return [
    ...keyedLists.filter((list) => !allDistinct(keysOf(document[list]))).map((list) => `Duplicate keys in ${list}.`),
    ...locationFaults(document),
    ...document.templates.flatMap((template) => templateFaults(template, document)),
    ...propertyFaults(document),
  ]
}

const keyedLists = ['locations', 'ownerBindings', 'materials', 'templates', 'properties'] as const

const keysOf = (list: readonly { key: string }[]) => list.map(({ key }) => key)

function locationFaults({ locations }: PropertyImportDocument): string[] {
  // A place without a parent passes null on, but a parent key that no location has gives
  // undefined, so `fitsInPlace` can tell the two apart.
  const kinds = new Map(locations.map(({ key, kind }) => [key, kind]))
  return locations
    .filter(({ kind, parentKey }) => !fitsInPlace(kind, parentKey === null ? null : kinds.get(parentKey)))
    .map(({ key }) => `Invalid hierarchy for ${key}.`)
}

function templateFaults({ key, recipes = [] }: PropertyTemplate, document: PropertyImportDocument): string[] {
  const templates = new Set(keysOf(document.templates))
  const materials = new Set(keysOf(document.materials))
  const faults = recipes.flatMap((recipe) => {
    // A recipe has materials of its own besides those of its stages. One that is missing in both
    // places is reported twice.
    const used = [recipe, ...(recipe.stages ?? [])].flatMap((work) => work.materials)
    const { resultTemplateKey, output } = recipe
    return [
      ...(resultTemplateKey && !templates.has(resultTemplateKey) ? [`Missing result template for ${recipe.key}.`] : []),
      ...used
        .filter(({ materialKey }) => !materials.has(materialKey))
        .map(({ materialKey }) => `Missing material ${materialKey}.`),
      ...(output?.materialKey && !materials.has(output.materialKey)
        ? [`Missing output material for ${recipe.key}.`]
        : []),
    ]
  })
  // Recipe keys need to differ only within their template: two templates may each have a `roof`.
  return allDistinct(keysOf(recipes)) ? faults : [...faults, `Duplicate recipes in ${key}.`]
}

function propertyFaults(document: PropertyImportDocument): string[] {
  const templates = new Set(keysOf(document.templates))
  const locations = new Set(keysOf(document.locations))
  const owners = new Set(keysOf(document.ownerBindings))
  const properties = new Map(document.properties.map((property) => [property.key, property]))
  return document.properties.flatMap((property) => {
    const { key, recordKind, templateKey, locationKey, parentPropertyKey, priceCopper, valueCopper } = property
    const faults: string[] = []
    if (!templates.has(templateKey) || !locations.has(locationKey))
      faults.push(`Missing template or location for ${key}.`)
    if (!hasItsKindsFields(property, owners)) faults.push(`Invalid ${recordKind} fields for ${key}.`)
    if (parentPropertyKey === undefined) return faults

    // This also covers a parent key that no property has, so the next check skips a missing parent
    // instead of reporting it again.
    if (!topProperty(property, properties)) faults.push(`Invalid property parent chain for ${key}.`)
    const parent = properties.get(parentPropertyKey)
    const sharesParcel =
      parent?.recordKind === recordKind && parent.ownerKey === property.ownerKey && parent.locationKey === locationKey
    if (parent && !sharesParcel)
      faults.push(`Attached properties must share ownership, record kind and location: ${key}.`)
    // Only the first amount that is present counts, even if it is 0. With neither, nothing is
    // added here, since `hasItsKindsFields` has already failed.
    if ((priceCopper ?? valueCopper ?? 0) !== 0)
      faults.push(`Attached building ${key} must have zero independent value.`)
    return faults
  })
}

/**
 * Compares with undefined because a price or value of 0 is a valid entry, and attached buildings
 * need exactly that.
 */
function hasItsKindsFields(property: ImportedProperty, owners: ReadonlySet<string>): boolean {
  const { recordKind, priceCopper, status, ownerKey, valueCopper } = property
  if (recordKind === 'listing')
    return priceCopper !== undefined && status !== undefined && ownerKey === undefined && valueCopper === undefined
  const isOwned = ownerKey !== undefined && owners.has(ownerKey)
  return isOwned && valueCopper !== undefined && priceCopper === undefined && status === undefined
}

/** The property on whose parcel another one stands; none when the way there is broken or runs in a circle. */
export function topProperty(
  property: ImportedProperty,
  properties: ReadonlyMap<string, ImportedProperty>,
): ImportedProperty | undefined {
  // Keys already passed, without which a circle would never end: from a to b and back to a, the
  // second visit to a returns undefined. A property without a parent is its own top.
  const met = new Set<string>()
  let next: ImportedProperty | undefined = property
  while (next?.parentPropertyKey !== undefined) {
    if (met.has(next.key)) return undefined
    met.add(next.key)
    next = properties.get(next.parentPropertyKey)
  }
  return next
}
