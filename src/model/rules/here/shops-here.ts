/*
 * Builds the rows for the shops that the group finds around it. A shop passes a test of place
 * first, `isAround`, and then one of use, `isShopUsable`. Players get no row for a shop that fails
 * the second test, while the DM keeps it, marked `dmOnly`. The market's locations give a row its
 * place name, and the postal offices decide whether it reads as a post office.
 */
import { findById } from '../../base/index-of-id.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import { readMarket } from '../../records/places/market-state.ts'
import type { Shop } from '../../records/shops/shop.ts'
import { shopVisitable } from '../party/reach.ts'
import type { HereRow, Surroundings } from './place-service-row.ts'

/** Whether the group's players can deal with a shop now. */
export function isShopUsable({ table, viewer, groupId }: Surroundings, shop: Shop): boolean {
  // A viewer without `shopIds` has no shop held back here, but an empty list holds back all of
  // them from a player. The DM skips this check, though not `shopVisitable`.
  const isListed = viewer.role === 'dm' || (viewer.shopIds?.includes(shop.id) ?? true)
  return isListed && shopVisitable(shop, table, [groupId])
}

/** A shop that belongs to no place is open to the party wherever it is. */
export function isAround({ placeIds }: Surroundings, locationId: string | null | undefined): boolean {
  return !locationId || placeIds.has(locationId)
}

export function shopsHere(around: Surroundings): HereRow[] {
  const { table, viewer } = around
  const { postal } = readPropertyOperations(table.journal.propertyOperations)
  const { locations } = readMarket(table.journal.market)
  return table.shops.flatMap((shop): HereRow[] => {
    const { id, name: label, locationId, closed, blackMarket } = shop
    if (!isAround(around, locationId)) return []
    const isUsable = isShopUsable(around, shop)
    if (!isUsable && viewer.role !== 'dm') return []
    const isPostOffice = postal.offices.some(({ shopId }) => shopId === id)
    const place = locationId ? findById(locations, locationId)?.name : undefined
    return [
      {
        reference: { kind: 'shop', id },
        label,
        group: isPostOffice ? 'services' : 'shops',
        kind: isPostOffice ? 'Post office' : blackMarket ? 'Black market' : 'Shop',
        detail: [closed ? 'Closed' : 'Open', place].filter(Boolean).join(' · '),
        action: isPostOffice ? 'Send' : 'Shop',
        dmOnly: !isUsable,
      },
    ]
  })
}
