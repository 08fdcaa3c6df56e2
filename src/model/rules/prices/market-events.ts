import { byId } from '../../base/text.ts'
import type { Journal } from '../../records/journal/journal.ts'
import type { MarketEvent } from '../../records/trade/market-event.ts'
import type { ShopPlace } from './shop-place.ts'

/** The day that events go by. Only the DM's clock moves it on. */
export function campaignDay({ finance }: Pick<Journal, 'finance'>): number {
  return finance?.day ?? 0
}

/** An event that was ended before its first day never holds. */
export function marketEventStatus(
  { startDay, endDay }: Pick<MarketEvent, 'startDay' | 'endDay'>,
  day: number,
): 'active' | 'upcoming' | 'ended' {
  if (day >= endDay || endDay <= startDay) return 'ended'
  return day < startDay ? 'upcoming' : 'active'
}

/** The events that hold on a day, in the order in which prices tell of them. */
export function activeMarketEvents(events: readonly MarketEvent[] = [], day: number): MarketEvent[] {
  return events
    .filter((event) => marketEventStatus(event, day) === 'active')
    .toSorted((a, b) => a.startDay - b.startDay || byId(a, b))
}

/** Whether an event holds in a shop: an event of a region does in all its cities, and in their areas. */
export function marketEventReaches({ scope }: Pick<MarketEvent, 'scope'>, { id, places }: ShopPlace): boolean {
  if (scope.kind === 'realm') return true
  return scope.kind === 'shop' ? scope.shopId === id : places.has(scope.locationId)
}

/** Goods of no category know only the events for all goods. */
export function marketEventCovers(event: Pick<MarketEvent, 'category'>, category: string | undefined): boolean {
  return event.category === undefined || event.category === category
}
