import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Holding } from '#model/records/items/holding.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { merchantBuysFault } from '#model/rules/market/merchant-buys.ts'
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

/** The shops, closed ones too, at which a seat may sell goods out of a purse. */
export function shopsToSellAt(
  table: CampaignTable,
  seat: Seat,
  purseId: string,
  goods: readonly Holding[],
): ShopsToSellAt {
  const isDm = seat.role === 'dm'
  const standpoints = purseStandpoints(table, purseId, isDm ? undefined : seat.purseIds)
  const isNear = (shop: Shop) => atGroupLocation(shop, table, standpoints)
  const offered = table.shops.filter(
    (shop) => isDm || (seat.shopIds.includes(shop.id) && shopVisitable(shop, table, standpoints)),
  )
  const places = new Set<string | null>(standpoints.map((groupId) => groupMarket(table, groupId).currentLocationId))
  const near = offered.filter(isNear)
  const buyers = new Set(near.filter((shop) => goods.some((holding) => !merchantBuysFault(holding, shop))))
  // The inn where the party sleeps buys none of its loot. Else, those of the whole town come after the one where they stand.
  const rank = (shop: Shop) => 2 * Number(!buyers.has(shop)) + Number(!places.has(shop.locationId ?? null))
  return { near: near.toSorted((a, b) => rank(a) - rank(b)), far: offered.filter((shop) => !isNear(shop)) }
}
