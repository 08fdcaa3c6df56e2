import type { Journal } from '../../records/journal/journal.ts'
import { locationChain } from '../../records/places/location-chain.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { readWorld } from '../../records/world/world-state.ts'

/** What tells a campaign's places. */
interface Places {
  readonly journal: Pick<Journal, 'market' | 'world'>
}

/** The key of the zone that was made from a place, else the place's own. */
export function canonicalPlaceKey(table: Places, key: string): string {
  const zone = readWorld(table.journal.world).zones?.find((candidate) => candidate.derivedFrom === key)
  return zone ? `zone:${zone.id}` : key
}

/** The place that a location counts as: its zone, else its town, else itself. */
export function locationPlaceKey(table: Places, locationId: string | null | undefined): string | undefined {
  const upwards = locationChain(readMarket(table.journal.market), locationId).toReversed()
  const { zones = [] } = readWorld(table.journal.world)
  for (const { id } of upwards) {
    const zone = zones.find((candidate) => candidate.locationIds.includes(id))
    if (zone) return `zone:${zone.id}`
  }
  const place = upwards.find(({ kind }) => kind === 'city' || kind === 'town') ?? upwards[0]
  return place && canonicalPlaceKey(table, `loc:${place.id}`)
}

/** The place that a map shows: its zone, else that of its location, else that of the map around it. */
export function mapPlaceKey(table: Places, mapId: string): string {
  const { maps, zones = [] } = readWorld(table.journal.world)
  const visited = new Set<string>()
  let map = maps.find((candidate) => candidate.id === mapId)
  while (map && !visited.has(map.id)) {
    const { id, locationId, connected } = map
    visited.add(id)
    const zone = zones.find((candidate) => candidate.mapIds.includes(id))
    const key = zone ? `zone:${zone.id}` : locationPlaceKey(table, locationId)
    if (key) return key
    map = maps.find((candidate) => candidate.id === connected?.parentMapId)
  }
  return canonicalPlaceKey(table, `map:${mapId}`)
}
