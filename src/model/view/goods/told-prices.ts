import type { Shop } from '../../records/shops/shop.ts'
import type { StockLine } from '../../records/shops/stock-line.ts'
import type { FactionAdjustment } from '../../records/factions/faction.ts'
import { isMarketCategory, marketCategories, type MarketCategory } from '../../records/trade/market-category.ts'
import type { MarketAdjustment, MarketEvent } from '../../records/trade/market-event.ts'
import { defaultItemCategory } from '../../rules/items/told-holding.ts'
import { offListPercent, stockCategory } from '../../rules/market/merchant-buys.ts'
import { stockOfShop } from '../../rules/market/stock-of-shop.ts'
import { activeMarketEvents } from '../../rules/prices/market-events.ts'
import { eventRate, shopRates, shopRules } from '../../rules/prices/shop-rules.ts'
import { shownLocationIds, shownMarket } from '../places.ts'
import { setting } from '../setting.ts'
import { viewPart } from '../viewing.ts'
import { shownFactions } from './factions.ts'
import { today, withPriceSections } from './prices.ts'
import { shownShopIds, tradeTerms } from './shops.ts'

/** The events that players are told of today. How long they have lasted, and will, stays the DM's. */
export const shownMarketEvents = viewPart(
  (viewing) => [viewing.table.journal.marketEvents, today(viewing), shownShopIds(viewing), shownLocationIds(viewing)],
  (events, day, shopIds, locationIds): MarketEvent[] =>
    activeMarketEvents(events, day)
      .filter(({ secret, scope }) => {
        if (secret || scope.kind === 'realm') return !secret
        return scope.kind === 'shop' ? shopIds.has(scope.shopId) : locationIds.has(scope.locationId)
      })
      .map((event) => ({ ...event, startDay: day, endDay: day + 1 })),
)

/** Each shop's rates as the events and factions that the viewer knows make them, in the order of `tradeTerms`. */
const toldRates = viewPart(
  (viewing) => [
    setting(viewing),
    today(viewing),
    shownMarket(viewing),
    shownMarketEvents(viewing),
    shownFactions(viewing),
    tradeTerms(viewing),
  ],
  (table, day, market, marketEvents, factions, terms) => {
    const told = withPriceSections(table, day, { marketEvents, factions })
    const copy = { ...told, journal: { ...told.journal, market } }
    return terms.map(({ shop }) => shopRates(shopRules(copy, shop)))
  },
)

/** The categories that goods may have which the shop sells or buys; undefined stands for any other. */
function tradedCategories(shop: Shop, lines: readonly StockLine[]): ReadonlySet<MarketCategory | undefined> {
  const known = (category: string) => (isMarketCategory(category) ? category : undefined)
  const sold = lines.map((line) => known(stockCategory(line, shop)))
  if (shop.acceptAnyCategory || shop.category === 'mixed' || offListPercent(shop) > 0)
    return new Set([...sold, undefined, ...marketCategories])
  // Items of a category that no merchant knows are priced as general goods.
  const bought = (shop.acceptedCategories ?? [shop.category]).flatMap(
    (category) => known(category) ?? ([undefined, defaultItemCategory] as const),
  )
  return new Set([...sold, ...bought])
}

/** What events do to prices where the viewer doesn't know all of them: one rate for all, so that prices come out right. */
export const shownMarketAdjustments = viewPart(
  (viewing) => [tradeTerms(viewing), toldRates(viewing), viewing.table.stock, today(viewing)],
  (terms, told, stock, day) =>
    terms.flatMap(({ shop, rates }, place): MarketAdjustment[] => {
      const known = told[place]
      const differs = (category?: MarketCategory) => !known || eventRate(rates, category) !== eventRate(known, category)
      if (![undefined, ...marketCategories].some(differs)) return []
      const traded = tradedCategories(shop, stockOfShop(stock, shop.id))
      const base = { shopId: shop.id, day }
      const whole = traded.has(undefined) && differs() ? eventRate(rates) : undefined
      const own = marketCategories.filter((category) => {
        const isToldAlready = whole === undefined ? !differs(category) : eventRate(rates, category) === whole
        return traded.has(category) && !isToldAlready
      })
      return [
        ...(whole === undefined ? [] : [{ ...base, rate: whole }]),
        ...own.map((category) => ({ ...base, category, rate: eventRate(rates, category) })),
      ]
    }),
)

/** The same for factions. */
export const shownFactionAdjustments = viewPart(
  (viewing) => [tradeTerms(viewing), toldRates(viewing)],
  (terms, told) =>
    terms.flatMap(({ shop, rates }, place): FactionAdjustment[] =>
      rates.factions === told[place]?.factions ? [] : [{ shopId: shop.id, rate: rates.factions }],
    ),
)
