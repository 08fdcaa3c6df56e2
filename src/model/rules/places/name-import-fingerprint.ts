import { canonicalJson } from '../../base/canonical-json.ts'
import { byId } from '../../base/text.ts'
import type { MarketState } from '../../records/places/market-state.ts'
import type { Shop } from '../../records/shops/shop.ts'

/** The names that an import is planned against: the same text on every device, whatever its language. */
export function nameImportFingerprint(
  { locations }: MarketState,
  shops: readonly Pick<Shop, 'id' | 'name' | 'locationId'>[],
): string {
  return canonicalJson({
    locations: locations.map(({ id, kind, name, parentId }) => ({ id, kind, name, parentId })).toSorted(byId),
    shops: shops.map(({ id, name, locationId = null }) => ({ id, name, locationId })).toSorted(byId),
  })
}
