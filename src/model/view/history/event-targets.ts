import type { ActivityEvent } from '../../records/journal/activity-event.ts'
import type { ShopDirectory } from './hidden-shops.ts'

/** The records that a view tells of. */
export interface ShownTargets {
  shopIds: ReadonlySet<string>
  locationIds: ReadonlySet<string>
  listingIds: ReadonlySet<string>
  npcIds: ReadonlySet<string>
}

/**
 * Decides by what an event is about whether a player reads it: false to drop it; else the shop it belongs to, and
 * whether that shop goes by "a merchant".
 */
export function eventTargetFilter(
  { stock }: Pick<ShopDirectory, 'stock'>,
  shown: ShownTargets,
): (event: ActivityEvent) => false | { shopId?: string; merchant?: true } {
  const shopOfLine = new Map(stock.map((line) => [line.id, line.shopId]))
  return (event) => {
    const { change, purseId, locationId, listingId, npcId } = event
    const aboutStock = !event.shopId && change?.entity === 'stock' && change.entityId !== undefined
    const lineShop = aboutStock ? shopOfLine.get(change.entityId ?? '') : undefined
    if (aboutStock && !lineShop) return false
    const shopId = event.shopId ?? lineShop ?? (change?.entity === 'shop' ? change.entityId : undefined)
    if (shopId && !shown.shopIds.has(shopId)) return purseId && event.shopId ? { shopId, merchant: true } : false
    if (locationId && !shown.locationIds.has(locationId)) return false
    if (listingId && !shown.listingIds.has(listingId)) return false
    if (npcId && !shown.npcIds.has(npcId)) return false
    return { shopId }
  }
}
