import { isLocationWithin } from '#model/records/places/location-chain.ts'
import type { MarketState } from '#model/records/places/market-state.ts'

interface ShopPlace {
  place: string
  locationId: string
}

/**
 * Where a shop is available once its address reads otherwise. Whoever writes "Birkenau" means the town of that name: the
 * shop goes there, unless somebody chose for themselves. An address that names no place leaves the shop where it was.
 */
export function locationOfAddress(market: MarketState, last: ShopPlace, place: string, before: string): string {
  const at = (address: string) => placeNamedIn(market, address) ?? before
  return last.locationId === at(last.place) ? at(place) : last.locationId
}

/** Of "Mill lane, Birkenau, Odenwald", the innermost. */
function placeNamedIn(market: MarketState, address: string): string | undefined {
  const named = market.locations.filter(({ name }) => asWords(address).includes(asWords(name)))
  const inner = named.filter(
    ({ id }) => !named.some((other) => other.id !== id && isLocationWithin(market, other.id, id)),
  )
  return inner.length === 1 ? inner[0]?.id : undefined
}

const asWords = (text: string) =>
  ` ${
    text
      .toLowerCase()
      .match(/[\p{L}\p{M}\p{N}]+/gu)
      ?.join(' ') ?? text
  } `

/** Where a shop stands: the address that the DM wrote, and its place in the campaign. What both say is told once. */
export function shopAddress(place: string, path: string | undefined): string {
  return [path?.split(' / ').includes(place) ? '' : place, path].filter(Boolean).join(' · ')
}
