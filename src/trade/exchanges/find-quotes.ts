/*
 * Filters and sorts quote rows for a list, without changing the array it is given. The name and
 * the other searchable text both go through plainText before they are matched, so they compare in
 * the same form.
 */
import type { MarketState } from '#model/records/places/market-state.ts'
import { locationPathLabel } from '#model/records/places/location-chain.ts'
import type { MarketCategory } from '#model/records/trade/market-category.ts'
import type { CommodityQuoteRow } from '#model/rules/trade/commodity-quote-rows.ts'
import { compareNames } from '#model/base/compare-names.ts'
import { plainMatcher, plainText } from '#model/base/search.ts'

export type QuoteOrder = 'name' | 'ask' | 'stock' | 'change'

/**
 * Ask runs from the cheapest up, stock and change from the highest down. Two missing changes would
 * subtract to NaN, so equal values are answered with 0 first.
 */
const orders: Record<QuoteOrder, (a: CommodityQuoteRow, b: CommodityQuoteRow) => number> = {
  // A good sold at several exchanges ties on its name, and the exchange's name then decides.
  name: (a, b) => compareNames(a.commodity.name, b.commodity.name) || compareNames(a.exchange.name, b.exchange.name),
  ask: (a, b) => a.offer.askCopper - b.offer.askCopper,
  stock: (a, b) => b.offer.stock - a.offer.stock,
  // Without a comparison comes last, and two of them stay as they are.
  change: (a, b) =>
    a.changePercent === b.changePercent ? 0 : (b.changePercent ?? -Infinity) - (a.changePercent ?? -Infinity),
}

export function sortQuotes(rows: readonly CommodityQuoteRow[], order: QuoteOrder): CommodityQuoteRow[] {
  return rows.toSorted(orders[order])
}

/**
 * An undefined category, an empty exchangeId and a false isTradable each let every row through.
 */
interface QuoteFilter {
  search: string
  category: MarketCategory | undefined
  exchangeId: string
  /** Leaves out what can't be traded now. */
  isTradable: boolean
}

/** All that a search finds a quote by, besides its name. */
export function quoteText({ commodity, exchange }: CommodityQuoteRow, market: MarketState): string {
  const { description, unit } = commodity
  // Joined with spaces, so the end of one part doesn't run into the next.
  return plainText([description, unit, exchange.name, locationPathLabel(market, exchange.locationId)].join(' '))
}

export function findQuotes(
  rows: readonly CommodityQuoteRow[],
  { search, category, exchangeId, isTradable }: QuoteFilter,
  textOf: (row: CommodityQuoteRow) => string,
): CommodityQuoteRow[] {
  // Built once for the search and used for each row that passes the cheaper tests before it.
  const match = plainMatcher(search)
  return rows.filter(
    (row) =>
      (!category || row.commodity.category === category) &&
      (!exchangeId || row.exchange.id === exchangeId) &&
      (!isTradable || (row.exchange.open && row.commodity.active)) &&
      match(plainText(row.commodity.name), textOf(row)),
  )
}
