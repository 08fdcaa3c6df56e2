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
      const prices = recorded.get(exchange.id)?.get(goodsKey(commodity))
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
const goodsKey = ({ id, unit }: Pick<Commodity, 'id' | 'unit'>) => `${id} ${unit}`

interface RecordedPrices {
  points: PricePoint[]
  /** By season, what was asked when the next one was planned. */
  asksBefore: Map<number, number>
}

/** By exchange and goods. Trades leave past seasons as they are, so the prices are gathered once. */
const recordedPrices = remembered((pastSeasons: readonly PastSeason[]) => {
  const recorded = new Map<string, Map<string, RecordedPrices>>()
  for (const season of pastSeasons) {
    const { commodities = [], before = [], after = [] } = readSeasonPrices(season) ?? {}
    const keys = new Map(commodities.map((commodity) => [commodity.id, goodsKey(commodity)]))
    const gather = (
      exchanges: typeof before,
      tell: (prices: RecordedPrices, offer: (typeof before)[number]['offers'][number]) => void,
    ) => {
      for (const { id, offers } of exchanges) {
        const goods = recorded.get(id) ?? new Map<string, RecordedPrices>()
        recorded.set(id, goods)
        for (const offer of offers) {
          const key = keys.get(offer.commodityId)
          if (key === undefined) continue
          const prices = goods.get(key) ?? { points: [], asksBefore: new Map() }
          goods.set(key, prices)
          tell(prices, offer)
        }
      }
    }
    gather(before, ({ points, asksBefore }, { askCopper, bidCopper }) => {
      asksBefore.set(season.epoch, askCopper)
      // What the DM approved for a season counts, whatever was changed by hand before the next one.
      if (points.at(-1)?.epoch !== season.epoch) points.push({ epoch: season.epoch, askCopper, bidCopper })
    })
    gather(after, ({ points }, { askCopper, bidCopper }) => {
      points.push({ epoch: season.epoch + 1, askCopper, bidCopper })
    })
  }
  return recorded
})
