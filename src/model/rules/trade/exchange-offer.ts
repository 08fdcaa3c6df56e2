import { maxCopper } from '../../base/money/coins.ts'
import { Exact } from '../../base/money/exact.ts'
import { must } from '../../base/refusal.ts'
import type { TradeEconomySettings } from '../../records/trade/trade-economy-settings.ts'
import type { ExchangeOffer, TradeExchange } from '../../records/trade/trade-exchange.ts'
import type { TradeReceipt } from '../../records/trade/trade-receipt.ts'
import type { PriceBreakdown } from '../prices/price-breakdown.ts'

export type TradeDirection = TradeReceipt['direction']

/** The most units of a commodity that one order trades. */
export const maxTradeQuantity = 100_000

/** How much of a good it is: "3 coil" is no English, one "50 lb sack" must not read as 150 lb, and days sum up such lines. */
export function unitsText(quantity: number, unit: string): string {
  return `${quantity} × ${unit}`
}

/** What an exchange asks and pays for a commodity; nothing when it doesn't trade in it. */
export function offerOf({ offers }: Pick<TradeExchange, 'offers'>, commodityId: string): ExchangeOffer | undefined {
  return offers.find((offer) => offer.commodityId === commodityId)
}

/** What an exchange pays for what it asks so much for. */
export function bidFor(askCopper: number, { bidRateBps }: Pick<TradeEconomySettings, 'bidRateBps'>): number {
  return Exact.of(askCopper).times(bidRateBps).over(10_000).floor()
}

export function checkTradeCopper(copper: number): number {
  must(
    Number.isSafeInteger(copper) && copper >= 0 && copper <= maxCopper,
    'The exchange amount exceeds the supported copper limit.',
  )
  return copper
}

/** Nobody bargains at an exchange, and it takes no fees. */
export function exchangeQuoteBreakdown(
  offer: Pick<ExchangeOffer, 'askCopper' | 'bidCopper'>,
  direction: TradeDirection,
  quantity: number,
): PriceBreakdown {
  const [label, copper] =
    direction === 'buy' ? ["This season's ask", offer.askCopper] : ["This season's bid", offer.bidCopper]
  return {
    base: { label, copper },
    factors: [],
    unit: copper,
    quantity,
    total: copper * quantity,
    note: 'Exchange prices stay fixed for the season. Charisma does not change them.',
  }
}
