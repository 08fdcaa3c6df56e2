import { findById, recordsById } from '../../base/index-of-id.ts'
import { remembered } from '../../base/remembered.ts'
import type { MarketLocation } from './market-location.ts'
import type { MarketState } from './market-state.ts'

type LocationId = string | null | undefined

/** Screens ask for the places of thousands of records; what is being changed has no index yet. */
function findLocation({ locations }: MarketState, id: string): MarketLocation | undefined {
  return Object.isFrozen(locations) ? recordsById(locations).get(id) : findById(locations, id)
}

/** The places that contain a location, outermost first, and the location itself. */
export function locationChain(market: MarketState, locationId: LocationId): MarketLocation[] {
  const chain: MarketLocation[] = []
  let next = locationId
  while (next) {
    const location = findLocation(market, next)
    if (!location || chain.includes(location)) break
    chain.unshift(location)
    next = location.parentId
  }
  return chain
}

/** Whether a location is a place or lies somewhere inside it. */
export function isLocationWithin(market: MarketState, locationId: LocationId, placeId: string): boolean {
  return locationChain(market, locationId).some(({ id }) => id === placeId)
}

/** "Sword Coast / Waterdeep / Docks". */
export function locationPathLabel(market: MarketState, locationId: LocationId): string {
  const chain = locationChain(market, locationId)
  return chain.length ? chain.map((location) => location.name).join(' / ') : 'Campaignwide'
}

const nameCounts = remembered((locations: readonly MarketLocation[]) => {
  const counts = new Map<string, number>()
  for (const { name } of locations) counts.set(name, (counts.get(name) ?? 0) + 1)
  return counts
})

/** A place as screens call it: "Docks", and its whole path only where two places are called the same. */
export function locationLabel(market: MarketState, locationId: LocationId): string {
  const name = locationChain(market, locationId).at(-1)?.name
  return name !== undefined && nameCounts(market.locations).get(name) === 1
    ? name
    : locationPathLabel(market, locationId)
}

/** The city that the party is in. A town is none. */
export function currentCity(market: MarketState): MarketLocation | undefined {
  return locationChain(market, market.currentLocationId).find((location) => location.kind === 'city')
}

/**
 * Whether the party can reach a record where it stands: at its own place, or at one that contains it. Out on the map,
 * only what belongs to no place is within reach.
 */
export function isAtMarketLocation(
  record: { readonly locationId?: string | null },
  market: MarketState,
  atFreePosition = false,
): boolean {
  if (!record.locationId) return true
  if (atFreePosition) return false
  if (!market.currentLocationId) return true
  return locationChain(market, market.currentLocationId).some((location) => location.id === record.locationId)
}

/**
 * The places that a player may know: those around the party and around `furtherIds`. A party that is nowhere in
 * particular knows them all, unless `always` holds them back.
 */
export function marketForPlayer(
  market: MarketState,
  furtherIds: readonly LocationId[] = [],
  always = false,
): MarketState {
  if (!market.currentLocationId && !always) return market
  const known = new Set(
    [market.currentLocationId, ...furtherIds].flatMap((locationId) => locationChain(market, locationId)),
  )
  return { ...market, locations: market.locations.filter((location) => known.has(location)) }
}
