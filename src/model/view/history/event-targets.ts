import { findById } from '../../base/index-of-id.ts'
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
  { shops, stock }: ShopDirectory,
  shown: ShownTargets,
): (event: ActivityEvent) => false | { shopId?: string; merchant?: true } {
  const lines = new Map(stock.map((line) => [line.id, line]))
  // Before players came to the shop, the DM may have sold other goods there, or the same by their true names.
  const isSoldAs = (summary: string, { name, shopId }: ShopDirectory['stock'][number]) =>
    [name, `${findById(shops, shopId)?.name}: ${name}`].some((words) => summary.startsWith(`${words}: `))
  return (event) => {
    const { change, purseId, locationId, listingId, npcId } = event
    const line = change?.entity === 'stock' ? lines.get(change.entityId ?? '') : undefined
    if (change?.entity === 'stock' && !(line && isSoldAs(event.summary, line))) return false
    const shopId = event.shopId ?? line?.shopId ?? (change?.entity === 'shop' ? change.entityId : undefined)
    if (shopId && !shown.shopIds.has(shopId)) return purseId && event.shopId ? { shopId, merchant: true } : false
    if (locationId && !shown.locationIds.has(locationId)) return false
    if (listingId && !shown.listingIds.has(listingId)) return false
    if (npcId && !shown.npcIds.has(npcId)) return false
    return { shopId }
  }
}
