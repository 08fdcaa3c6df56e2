import { locationChain } from '../../records/places/location-chain.ts'
import type { MarketState } from '../../records/places/market-state.ts'
import type { Shop } from '../../records/shops/shop.ts'

/** A shop with the places it lies in, from the region down to its own: whoever rules one of them rules its prices. */
export interface ShopPlace {
  id: string
  places: ReadonlySet<string>
}

export function shopPlace(market: MarketState, { id, locationId }: Pick<Shop, 'id' | 'locationId'>): ShopPlace {
  return { id, places: new Set(locationChain(market, locationId).map((location) => location.id)) }
}
