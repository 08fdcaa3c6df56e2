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
 * How the DM's own work begins in the history. Older events about it name no record by which they could be told from
 * the party's.
 */
const managementSummaryPatterns = [
  /^(?:Shop updated|Updated shop|Created shop): /,
  /^Shop location and image saved: /,
  /^Shop schedule (?:updated|disabled): /,
  /^Restocked /,
  /^Added \d+ catalog items? to /,
  /^Location saved: /,
  /^Listing (?:saved|removed): /,
  /^(?:Imported \d+ non-party NPCs?|A non-party NPC was created|NPC (?:configuration|inventory|barter rules) updated)\.$/,
  /^Imported property configurations: /,
  /^Reviewed .* storage and shipyard terms\.$/s,
  /^Journey to (?!a point on the map ).* (?:proposed|updated|denied|withdrawn|stopped on the road|saved)$/s,
]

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
    const { change, purseId, locationId, listingId, npcId, propertyId } = event
    const aboutStock = !event.shopId && change?.entity === 'stock' && change.entityId !== undefined
    const lineShop = aboutStock ? shopOfLine.get(change.entityId ?? '') : undefined
    if (aboutStock && !lineShop) return false
    const shopId = event.shopId ?? lineShop ?? (change?.entity === 'shop' ? change.entityId : undefined)
    if (shopId && !shown.shopIds.has(shopId)) return purseId && event.shopId ? { shopId, merchant: true } : false
    if (locationId && !shown.locationIds.has(locationId)) return false
    if (listingId && !shown.listingIds.has(listingId)) return false
    if (npcId && !shown.npcIds.has(npcId)) return false
    if (shopId || locationId || listingId || npcId || purseId || propertyId) return { shopId }
    return managementSummaryPatterns.some((pattern) => pattern.test(event.summary)) ? false : {}
  }
}
