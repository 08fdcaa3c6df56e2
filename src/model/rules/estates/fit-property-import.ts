import { ownField } from '../../base/own-field.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { PropertyImportDocument } from '../../records/estates/import/property-import-document.ts'
import { topProperty } from '../../records/estates/import/property-import-faults.ts'
import { marketLocationKinds } from '../../records/places/market-location.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { notThereYet } from '../places/not-there-yet.ts'
import { normalizePlaceName } from '../places/plan-name-import.ts'

/** A document as it adds to a campaign that has some of it already. */
interface FittedImport {
  /** Without the properties that are there. */
  document: PropertyImportDocument
  /** The ids of its places that are there. */
  locations: Record<string, string>
  /** The names of the properties that were left out. */
  known: string[]
}

/** `chosen` is what the DM said of a place: its id, or nothing for one that shall be made. */
export function fitPropertyImport(
  { journal, holdings, listings }: CampaignTable,
  document: PropertyImportDocument,
  chosen: Readonly<Record<string, string>>,
): FittedImport {
  const market = readMarket(journal.market)
  const locations: FittedImport['locations'] = {}
  const outwardsIn = marketLocationKinds.flatMap((kind) => document.locations.filter((place) => place.kind === kind))
  for (const { key, kind, name, parentKey } of outwardsIn) {
    const parentId = parentKey === null ? null : locations[parentKey]
    const known = market.locations.find(
      (place) =>
        place.kind === kind &&
        place.parentId === parentId &&
        normalizePlaceName(place.name) === normalizePlaceName(name),
    )
    const id = ownField(chosen, key) ?? known?.id
    if (id) locations[key] = id
  }

  const keyOf = (name: string, locationId: string | undefined) => JSON.stringify([locationId, normalizePlaceName(name)])
  const there = [...holdings, ...listings].filter(({ kind }) => kind === 'property')
  const byKey = new Map(document.properties.map((property) => [property.key, property]))
  const tops = document.properties.filter(({ parentPropertyKey }) => parentPropertyKey === undefined)
  const missing = notThereYet(
    tops,
    // Nothing stands yet at a place that will be made.
    ({ name, locationKey }) => keyOf(name, locations[locationKey] ?? `new ${locationKey}`),
    there.map(({ name, locationId }) => keyOf(name, locationId)),
  )
  const properties = document.properties.filter((property) =>
    missing.some((top) => top === topProperty(property, byKey)),
  )
  const known = tops.filter((property) => !missing.includes(property)).map(({ name }) => name)
  return { document: { ...document, properties }, locations, known }
}
