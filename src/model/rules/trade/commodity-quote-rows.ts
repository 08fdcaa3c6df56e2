import { remembered } from '../../base/remembered.ts'
import type { Commodity } from '../../records/trade/commodity.ts'
import type { PastSeason } from '../../records/trade/past-season.ts'
import type { TradeEconomy } from '../../records/trade/trade-economy.ts'
import type { ExchangeOffer, TradeExchange } from '../../records/trade/trade-exchange.ts'
import { readSeasonPrices } from './season/read-past-season.ts'

/** What an exchange asked and paid for a commodity in one season. */
export interface PricePoint {
  epoch: number
  askCopper: number
  bidCopper: number
}

export interface CommodityQuoteRow {
  key: string
  commodity: Commodity
  exchange: TradeExchange
  offer: ExchangeOffer
  /** Oldest first. */
  points: readonly PricePoint[]
  /** How far the ask moved since the season before; null where that is unknown. */
  changePercent: number | null
}

/** What each of these exchanges asks and pays; with past seasons, also how that came about. */
export function commodityQuoteRows(
  { commodities, epoch }: Pick<TradeEconomy, 'commodities' | 'epoch'>,
  exchanges: readonly TradeExchange[],
  pastSeasons: readonly PastSeason[] = [],
): CommodityQuoteRow[] {
  const known = new Map(commodities.map((commodity) => [commodity.id, commodity]))
  const recorded = recordedPrices(pastSeasons)
  return exchanges.flatMap((exchange) =>
    exchange.offers.flatMap((offer) => {
      const commodity = known.get(offer.commodityId)
      if (!commodity) return []
      const prices = recorded.get(priceKey(exchange.id, commodity))
      const before = prices?.asksBefore.get(epoch - 1)
      return {
        key: quoteKey(exchange.id, commodity.id),
        commodity,
        exchange,
        offer,
        points: prices?.points ?? noPoints,
        changePercent: before === undefined ? null : (offer.askCopper / before - 1) * 100,
      }
    }),
  )
}

export function quoteKey(exchangeId: string, commodityId: string): string {
  return JSON.stringify([exchangeId, commodityId])
}

const noPoints: readonly PricePoint[] = Object.freeze([])

/** A price for another unit is another price. */
const priceKey = (exchangeId: string, { id, unit }: Pick<Commodity, 'id' | 'unit'>) =>
  JSON.stringify([exchangeId, id, unit])

interface RecordedPrices {
  points: readonly PricePoint[]
  /** By season, what was asked when the next one was planned. */
  asksBefore: ReadonlyMap<number, number>
}

/** Trades leave past seasons as they are, so the prices are gathered once. */
const recordedPrices = remembered((pastSeasons: readonly PastSeason[]): ReadonlyMap<string, RecordedPrices> => {
  const recorded = new Map<string, { points: Map<number, PricePoint>; asksBefore: Map<number, number> }>()
  for (const season of pastSeasons) {
    const { commodities = [], before = [], after = [] } = readSeasonPrices(season) ?? {}
    const known = new Map(commodities.map((commodity) => [commodity.id, commodity]))
    const pricesOf = (exchangeId: string, commodityId: string) => {
      const commodity = known.get(commodityId)
      if (!commodity) return undefined
      const key = priceKey(exchangeId, commodity)
      const prices = recorded.get(key) ?? { points: new Map(), asksBefore: new Map() }
      recorded.set(key, prices)
      return prices
    }
    for (const { id, offers } of before)
      for (const { commodityId, askCopper, bidCopper } of offers) {
        const prices = pricesOf(id, commodityId)
        prices?.asksBefore.set(season.epoch, askCopper)
        if (!prices?.points.has(season.epoch))
          prices?.points.set(season.epoch, { epoch: season.epoch, askCopper, bidCopper })
      }
    const epoch = season.epoch + 1
    for (const { id, offers } of after)
      for (const { commodityId, askCopper, bidCopper } of offers)
        pricesOf(id, commodityId)?.points.set(epoch, { epoch, askCopper, bidCopper })
  }
  return new Map(
    Array.from(recorded, ([key, { points, asksBefore }]) => [
      key,
      { points: [...points.values()].toSorted((a, b) => a.epoch - b.epoch), asksBefore },
    ]),
  )
})
