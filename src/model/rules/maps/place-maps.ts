import { compareNames } from '../../base/compare-names.ts'
import { findById } from '../../base/index-of-id.ts'
import { byId } from '../../base/text.ts'
import type { Journal } from '../../records/journal/journal.ts'
import { readMarket } from '../../records/places/market-state.ts'
import type { ConnectedMap } from '../../records/world/connected-map.ts'
import type { MapRecord } from '../../records/world/map-record.ts'

/** What a place's map is opened for. */
export type MapPurpose = NonNullable<ConnectedMap['defaultForLocation']>

function fitsPurpose({ type }: MapRecord, purpose: MapPurpose): boolean {
  const own = type === 'battle' || type === 'regional' ? type : 'local'
  return own === purpose
}

/** The maps of a location, the one that opens by itself first. */
export function mapsForLocation(
  maps: readonly MapRecord[],
  locationId: string | null,
  purpose?: MapPurpose,
): MapRecord[] {
  const isDefault = ({ connected }: MapRecord) => connected?.defaultForLocation === (purpose ?? 'local')
  return maps
    .filter((map) => map.locationId === locationId && (!purpose || isDefault(map) || fitsPurpose(map, purpose)))
    .toSorted((a, b) => Number(isDefault(b)) - Number(isDefault(a)) || compareNames(a.name, b.name) || byId(a, b))
}

/** The map that opens for a place: the one that the DM chose, or the only one there is. */
export function defaultMapForPlace(
  maps: readonly MapRecord[],
  locationId: string | null,
  purpose: MapPurpose = 'local',
): MapRecord | undefined {
  const [first, ...others] = mapsForLocation(maps, locationId, purpose)
  return others.length === 0 || first?.connected?.defaultForLocation === purpose ? first : undefined
}

/** The map around a map. */
export function parentMapOf(maps: readonly MapRecord[], map: MapRecord): MapRecord | undefined {
  const parent = findById(maps, map.connected?.parentMapId ?? '')
  return parent?.id === map.id ? undefined : parent
}

/** The maps inside a map, and those that an entrance joins to it, from whichever side. */
export function connectedScenes(maps: readonly MapRecord[], map: MapRecord, isDm: boolean): MapRecord[] {
  const leadsTo = ({ connected }: MapRecord, to: MapRecord) =>
    connected?.links.some((link) => link.targetMapId === to.id && (isDm || link.visibility === 'party')) ?? false
  const known = [map.id, map.connected?.parentMapId]
  return maps.filter(
    (other) =>
      !known.includes(other.id) &&
      (other.connected?.parentMapId === map.id || leadsTo(map, other) || leadsTo(other, map)),
  )
}

/** The maps around a map, outermost first, and the map itself. */
export function mapAncestry(maps: readonly MapRecord[], map: MapRecord): MapRecord[] {
  const chain: MapRecord[] = []
  let next: MapRecord | undefined = map
  while (next && !chain.includes(next)) {
    chain.unshift(next)
    next = findById(maps, next.connected?.parentMapId ?? '')
  }
  return chain
}

/** What a map shows, as the DM says, or as its place tells. */
export function effectiveMapType(
  { type, locationId }: MapRecord,
  { journal }: { readonly journal: Pick<Journal, 'market'> },
): NonNullable<MapRecord['type']> {
  if (type) return type
  const place = findById(readMarket(journal.market).locations, locationId ?? '')
  return place?.kind === 'city' || place?.kind === 'town' ? 'city' : 'regional'
}
