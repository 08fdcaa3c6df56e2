import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { purseStandpoints } from '#model/rules/party/group-members.ts'
import { groupMarket } from '#model/rules/party/party-groups.ts'
import { atGroupLocation, shopVisitable } from '#model/rules/party/reach.ts'
import type { Seat } from '#storage/device/seat.ts'

interface ShopsToSellAt {
  /** Those where the purse is. */
  near: Shop[]
  /** Only the DM sells across the sea. */
  far: Shop[]
}

/** The shops, closed ones too, at which a seat may sell what is in a purse. */
export function shopsToSellAt(table: CampaignTable, seat: Seat, purseId: string): ShopsToSellAt {
  const isDm = seat.role === 'dm'
  const standpoints = purseStandpoints(table, purseId, isDm ? undefined : seat.purseIds)
  const isNear = (shop: Shop) => atGroupLocation(shop, table, standpoints)
  const offered = table.shops.filter(
    (shop) => isDm || (seat.shopIds.includes(shop.id) && shopVisitable(shop, table, standpoints)),
  )
  const places = new Set<string | null>(standpoints.map((groupId) => groupMarket(table, groupId).currentLocationId))
  const isElsewhere = (shop: Shop) => Number(!places.has(shop.locationId ?? null))
  // Those of the whole town come after the one where they stand.
  const near = offered.filter(isNear).toSorted((a, b) => isElsewhere(a) - isElsewhere(b))
  return { near, far: offered.filter((shop) => !isNear(shop)) }
}
