import { unfrozen } from '../../base/frozen.ts'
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
import { eventTargetFilter, type ShownTargets } from './event-targets.ts'
import { shownPoolEvent, tellsOfPool } from '../treasure/pool.ts'
import { merchantSummary } from './hidden-shops.ts'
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
    const targetOf = eventTargetFilter(directory, targets)
    return remembered((stored: ActivityEvent): ActivityEvent | undefined => {
      if (stored.dmOnly || unknown.has(stored.factionId ?? '')) return undefined
      const isPool = tellsOfPool(stored)
      const event = isPool ? poolEvent(stored) : stored
      if (!event) return undefined
      const target = targetOf(event)
      const { purseId, propertyId, ...rest } = event
      const isOpen = propertyId !== undefined && open.has(propertyId)
      const isTold = purseId
        ? own.has(purseId) || (isOpen && visible.has(purseId))
        : (isOpen || !propertyId) && isPartyNews(event)
      if (!target || !(isPool || isTold)) return undefined
      const { shopId = '', merchant } = target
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
