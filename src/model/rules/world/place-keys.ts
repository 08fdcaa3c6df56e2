import { groupBy } from '../../base/group-by.ts'
import { findById } from '../../base/index-of-id.ts'
import { remembered } from '../../base/remembered.ts'
import type { Journal } from '../../records/journal/journal.ts'
import type { Zone } from '../../records/party/zone.ts'
import { locationChain } from '../../records/places/location-chain.ts'
import type { MarketLocation } from '../../records/places/market-location.ts'
import { readMarket } from '../../records/places/market-state.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { readWorld } from '../../records/world/world-state.ts'

/** What tells a campaign's places. */
export interface Places {
  readonly journal: Pick<Journal, 'market' | 'world'>
}

interface NamedPlace {
  zone?: Zone | undefined
  location?: MarketLocation | undefined
  map?: MapRecord | undefined
}

/** The record that a place's key names, if it is still there. */
export function placeOfKey({ journal }: Places, key: string): NamedPlace {
  const colon = key.indexOf(':')
  const [kind, id] = [key.slice(0, colon), key.slice(colon + 1)]
  const { maps, zones = [] } = readWorld(journal.world)
  if (kind === 'zone') return { zone: findById(zones, id) }
  return kind === 'loc' ? { location: findById(readMarket(journal.market).locations, id) } : { map: findById(maps, id) }
}

export function placeKeyName(table: Places, key: string): string {
  const { zone, location, map } = placeOfKey(table, key)
  return (zone ?? location ?? map)?.name ?? 'this place'
}

/** Which zone was made from a place, and which one a location was joined to. The first holds. */
const zoneIndex = remembered((zones: readonly Zone[]) => {
  const backwards = zones.toReversed()
  return {
    byOrigin: new Map(backwards.map((zone) => [zone.derivedFrom, zone])),
    byLocation: new Map(backwards.flatMap((zone) => zone.locationIds.map((locationId) => [locationId, zone]))),
  }
})

const noZones: readonly Zone[] = Object.freeze([])
const zonesOf = ({ journal }: Places) => zoneIndex(readWorld(journal.world).zones ?? noZones)

/** The key of the zone that was made from a place, else the place's own. */
export function canonicalPlaceKey(table: Places, key: string): string {
  const zone = zonesOf(table).byOrigin.get(key)
  return zone ? `zone:${zone.id}` : key
}

/** The place that a location counts as: its zone, else its town, else itself. */
export function locationPlaceKey(table: Places, locationId: string | null | undefined): string | undefined {
  const upwards = locationChain(readMarket(table.journal.market), locationId).toReversed()
  const { byLocation } = zonesOf(table)
  for (const { id } of upwards) {
    const zone = byLocation.get(id)
    if (zone) return `zone:${zone.id}`
  }
  const place = upwards.find(({ kind }) => kind === 'city' || kind === 'town') ?? upwards[0]
  return place && canonicalPlaceKey(table, `loc:${place.id}`)
}

/** The place that a map shows: its zone, else that of its location, else that of the map around it. */
export function mapPlaceKey(table: Places, mapId: string): string {
  const { maps, zones = [] } = readWorld(table.journal.world)
  const visited = new Set<string>()
  let map = findById(maps, mapId)
  while (map && !visited.has(map.id)) {
    const { id, locationId, connected } = map
    visited.add(id)
    const zone = zones.find((candidate) => candidate.mapIds.includes(id))
    const key = zone ? `zone:${zone.id}` : locationPlaceKey(table, locationId)
    if (key) return key
    map = findById(maps, connected?.parentMapId ?? '')
  }
  return canonicalPlaceKey(table, `map:${mapId}`)
}

/** A location that belongs to a place, for those who are there; a zone of mere maps has none. */
export function placeLocationId(table: Places, key: string): string | undefined {
  const { zone, location } = placeOfKey(table, key)
  const origin = zone?.derivedFrom === undefined ? location : placeOfKey(table, zone.derivedFrom).location
  return [origin?.id, ...(zone?.locationIds ?? [])].find((id) => locationPlaceKey(table, id) === key)
}

/** Whoever asks which places are near each other asks for each of them again and again. */
const mapsByPlace = remembered((journal: Places['journal']) =>
  groupBy(readWorld(journal.world).maps, ({ id }) => mapPlaceKey({ journal }, id)),
)

export function mapsAtPlace({ journal }: Places, key: string): readonly MapRecord[] {
  return mapsByPlace(journal).get(key) ?? []
}

/** The place around a place: the one that its zone lies inside, else its location's region. */
export function enclosingPlaceKey(table: Places, key: string): string | undefined {
  const { zone } = placeOfKey(table, key)
  if (zone?.parentZoneId) return canonicalPlaceKey(table, zone.parentZoneId)
  const { location } = placeOfKey(table, zone?.derivedFrom ?? key)
  const region = locationChain(readMarket(table.journal.market), location?.id).findLast(
    ({ id, kind }) => kind === 'region' && id !== location?.id,
  )
  return region && canonicalPlaceKey(table, `loc:${region.id}`)
}
