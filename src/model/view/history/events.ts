/*
 * Turns the campaign's activity events into what one player reads. `shownEvents` passes each
 * stored event to the function that `shownEvent` builds, which drops it or returns a copy. An
 * event has to pass two tests: `eventTargetFilter` asks whether the shop, place, listing or person
 * it concerns is known to the viewer, and the purse and property rules ask whether it is the
 * viewer's business. Pool events skip the second test but not the first.
 */
import { unfrozen } from '../../base/frozen.ts'
import { findById } from '../../base/index-of-id.ts'
import { remembered } from '../../base/remembered.ts'
import type { ActivityEvent } from '../../records/journal/activity-event.ts'
import { isPartyNews } from '../../rules/journal/party-news.ts'
import { openProperties } from '../estates/open-properties.ts'
import { unknownFactions } from '../goods/factions.ts'
import { shownListings, shownShopIds } from '../goods/shops.ts'
import { shownLocationIds } from '../places.ts'
import { visiblePurses } from '../people/purses.ts'
import { ownPurses } from '../setting.ts'
import { viewPart } from '../viewing.ts'
import { metNpcIds } from '../world/people.ts'
import { shownPoolEvent, tellsOfPool } from '../treasure/pool.ts'
import { merchantSummary, type ShopDirectory } from './hidden-shops.ts'
import { shopDirectory } from './ledger.ts'

const shownTargets = viewPart(
  (viewing) => [shownShopIds(viewing), shownLocationIds(viewing), shownListings(viewing), metNpcIds(viewing)],
  (shopIds, locationIds, listings, npcIds): ShownTargets => ({
    shopIds,
    locationIds,
    listingIds: new Set(listings.map(({ id }) => id)),
    npcIds,
  }),
)

export const shownEvent = viewPart(
  (viewing) => [
    shopDirectory(viewing),
    shownTargets(viewing),
    ownPurses(viewing),
    visiblePurses(viewing),
    openProperties(viewing),
    unknownFactions(viewing),
    shownPoolEvent(viewing),
  ],
  (directory, targets, own, visible, open, unknown, poolEvent) => {
    // Made once for these inputs, so that one index of the stock lines serves all events.
    const targetOf = eventTargetFilter(directory, targets)
    return remembered((stored: ActivityEvent): ActivityEvent | undefined => {
      if (stored.dmOnly || unknown.has(stored.factionId ?? '')) return undefined
      const isPool = tellsOfPool(stored)
      const event = isPool ? poolEvent(stored) : stored
      if (!event) return undefined
      const target = targetOf(event)
      const { purseId, propertyId, ...rest } = event
      const isOpen = propertyId !== undefined && open.has(propertyId)
      // With a purse, the event must be about the viewer's own, or about a visible one in an open
      // property. Without a purse it must be party news, and a property that it names must be
      // open.
      const isTold = purseId
        ? own.has(purseId) || (isOpen && visible.has(purseId))
        : (isOpen || !propertyId) && isPartyNews(event)
      if (!target || !(isPool || isTold)) return undefined
      const { shopId = '', merchant } = target
      // The target's shop id comes after `rest` and so wins: an event that names just a stock line
      // gets the id of that line's shop.
      return {
        ...rest,
        ...(purseId && { purseId }),
        ...(propertyId && { propertyId }),
        ...(shopId && { shopId }),
        ...(merchant && { summary: merchantSummary(event.summary, directory, shopId, 'Sold to a merchant') }),
      }
    })
  },
)

/** The campaign's history as far as it is the viewer's, or everybody's. */
export const shownEvents = viewPart(
  (viewing) => [viewing.table.journal.events, shownEvent(viewing)],
  (events, shown) => unfrozen(events).flatMap((event) => shown(event) ?? []),
)

/** The records that a view tells of. */
interface ShownTargets {
  shopIds: ReadonlySet<string>
  locationIds: ReadonlySet<string>
  listingIds: ReadonlySet<string>
  npcIds: ReadonlySet<string>
}

/**
 * Decides by what an event is about whether a player reads it: false to drop it; else the shop it belongs to, and
 * whether that shop goes by "a merchant".
 */
function eventTargetFilter(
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
    // A stock event is dropped when its line is gone or its summary doesn't begin with the line's
    // present name. For a line "Rope" in the shop "Mill", "Rope: 3 added" and "Mill: Rope: 3
    // added" pass, but "Silk: 3 added" doesn't.
    if (change?.entity === 'stock' && !(line && isSoldAs(event.summary, line))) return false
    const shopId = event.shopId ?? line?.shopId ?? (change?.entity === 'shop' ? change.entityId : undefined)
    // An event at a shop that the viewer doesn't see is kept only if it names both a purse and the
    // shop itself; `merchant` then tells the caller to replace its summary.
    if (shopId && !shown.shopIds.has(shopId)) return purseId && event.shopId ? { shopId, merchant: true } : false
    if (locationId && !shown.locationIds.has(locationId)) return false
    if (listingId && !shown.listingIds.has(listingId)) return false
    if (npcId && !shown.npcIds.has(npcId)) return false
    return { shopId }
  }
}
