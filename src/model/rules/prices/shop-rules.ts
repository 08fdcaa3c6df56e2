import { ownField } from '../../base/own-field.ts'
import { remembered } from '../../base/remembered.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Journal } from '../../records/journal/journal.ts'
import { readMarket } from '../../records/places/market-state.ts'
import type { Shop } from '../../records/shops/shop.ts'
import { marketCategories } from '../../records/trade/market-category.ts'
import { factionPriceAdjustments } from '../factions/faction-prices.ts'
import { type SaleLimit, settlementSaleLimit } from '../settlements/settlement-limits.ts'
import { activeMarketEvents, campaignDay, marketEventCovers, marketEventReaches } from './market-events.ts'
import { factionMultiplier, type FactionPriceEntry, marketEventMultiplier, type PriceEvent } from './price-rates.ts'
import { shopPlace } from './shop-place.ts'

/** What moves a shop's prices today, beside the shop's own rates. */
export interface ShopRules {
  /** The market events that hold for goods of a category, or for goods of none. */
  eventsFor: (category: string | undefined) => readonly PriceEvent[]
  factions: readonly FactionPriceEntry[]
  saleLimit?: SaleLimit | undefined
}

/**
 * The rules of a shop, worked out once for each table and shop: hundreds of events and factions are gone through for
 * thousands of prices.
 */
export function shopRules(table: CampaignTable, shop: PlacedShop): ShopRules {
  return rulesOf(table)(shop)
}

const rulesOf = remembered((table: CampaignTable) =>
  onceForEachShop((shop): ShopRules => {
    const { journal } = table
    const factions = Object.freeze(factionPriceAdjustments(table, shopPlace(readMarket(journal.market), shop)))
    return Object.freeze({
      eventsFor: eventsOf(journal)(shop),
      factions,
      saleLimit: settlementSaleLimit(journal, shop),
    })
  }),
)

/** They stay as they are while people buy and sell, which makes another table each time. */
const eventsOf = remembered((journal: Journal) => {
  const active = activeMarketEvents(journal.marketEvents, campaignDay(journal))
  const othersOf = otherAdjustments(journal)

  return onceForEachShop((shop): ShopRules['eventsFor'] => {
    const place = shopPlace(readMarket(journal.market), shop)
    const held = active
      .filter((event) => marketEventReaches(event, place))
      .map(({ id, name, permille, secret, category }) => ({
        category,
        entry: { id, name, permille, ...(secret && { secret }) } satisfies PriceEvent,
      }))
    const lists = new Map<string | undefined, readonly PriceEvent[]>()
    return (category) => {
      const known = lists.get(category)
      if (known) return known
      const events = held.filter((event) => marketEventCovers(event, category)).map(({ entry }) => entry)
      const list = Object.freeze([...events, ...othersOf(shop.id, category)])
      lists.set(category, list)
      return list
    }
  })
})

type PlacedShop = Pick<Shop, 'id' | 'locationId'>

/**
 * By id: a shop that earned something is another object, with the same rules. What is learned goes by a copy, since the shop
 * that a command changes ends with it.
 */
function onceForEachShop<Result>(learn: (shop: PlacedShop) => Result): (shop: PlacedShop) => Result {
  const shops = new Map<string, { locationId: string | undefined; result: Result }>()
  return (shop) => {
    const { id, locationId } = shop
    const known = shops.get(id)
    if (known && known.locationId === locationId) return known.result
    const result = learn({ id, locationId })
    shops.set(id, { locationId, result })
    return result
  }
}

/** The same rules in figures alone: what all events together, and all factions, multiply prices by. */
export interface ShopRates {
  /** By category of goods; the empty one is for goods of none. */
  events: Readonly<Record<string, number>>
  factions: number
  saleLimit?: SaleLimit | undefined
}

const noCategory = ''

export const shopRates = remembered(({ eventsFor, factions, saleLimit }: ShopRules): ShopRates => {
  const rates = [undefined, ...marketCategories].map((category) => [
    category ?? noCategory,
    marketEventMultiplier(eventsFor(category)),
  ])
  return { events: Object.fromEntries(rates), factions: factionMultiplier(factions), saleLimit }
})

export function eventRate({ events }: ShopRates, category = noCategory): number {
  return ownField(events, category) ?? events[noCategory] ?? 1
}

/** Rules that come to these rates, for thousands of prices of which nobody reads how they come about. */
export function rulesAtRates(rates: ShopRates): ShopRules {
  const one = { id: '', name: '', permille: 1000, tier: '', percent: 0 }
  return {
    eventsFor: (category) => [{ ...one, total: eventRate(rates, category) }],
    factions: [{ ...one, total: rates.factions }],
    saleLimit: rates.saleLimit,
  }
}

/** In a player's copy of today: one entry for all that events do, which the player may not know one by one. */
function otherAdjustments(journal: Pick<Journal, 'marketEvents' | 'marketAdjustments' | 'finance'>) {
  const today = campaignDay(journal)
  const { marketEvents = [], marketAdjustments = [] } = journal
  const isOfToday = marketEvents.every((event) => event.startDay === today && event.endDay === today + 1 && !event.note)
  const adjustments = isOfToday ? marketAdjustments.filter(({ day }) => day === today) : []
  return (shopId: string, category: string | undefined): PriceEvent[] => {
    const own = adjustments.filter((adjustment) => adjustment.shopId === shopId)
    const told = own.find((one) => one.category === category) ?? own.find((one) => one.category === undefined)
    return told
      ? [{ id: '~other-adjustments', name: 'Other adjustments', permille: 1000, secret: true, total: told.rate }]
      : []
  }
}
