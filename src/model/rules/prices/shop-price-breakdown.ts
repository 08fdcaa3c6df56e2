import { charismaPrice } from '../../base/money/charisma-price.ts'
import { maxCopper } from '../../base/money/coins.ts'
import { Exact } from '../../base/money/exact.ts'
import { must } from '../../base/refusal.ts'
import type { MarkupMode } from '../../records/shops/markup-mode.ts'
import type { Shop } from '../../records/shops/shop.ts'
import { markupLabel, markupPercentText, shopBlackMarketPremium } from './black-market.ts'
import { charismaLine } from './negotiator.ts'
import { factorPercent, type Negotiator, type PriceBreakdown, type PriceFactor, rateText } from './price-breakdown.ts'
import { factionMultiplier, type FactionPriceEntry, marketEventMultiplier, type PriceEvent } from './price-rates.ts'
import { factionLines, marketEventLines } from './rate-lines.ts'

type PricedShop = Pick<Shop, 'sellRate' | 'blackMarket' | 'blackMarketPremium'>

/** What a shop asks for an item on its list, before the buyer negotiates. */
export function shopAskingPrice(shop: PricedShop, listCopper: number, eventRate = 1, factionRate = 1): number {
  const premium = shop.blackMarket ? shopBlackMarketPremium(shop) : 1
  const exact = Exact.of(listCopper).times(eventRate).times(factionRate).times(shop.sellRate).times(premium)
  // What has a price never costs nothing: somebody would take all of it, and sell it the day after.
  const asking = exact.round() || exact.ceil()
  must(
    Number.isSafeInteger(asking) && asking >= 0 && asking <= maxCopper,
    'The asking price exceeds the supported coin limit.',
  )
  return asking
}

export interface ShopPriceOptions {
  events?: readonly PriceEvent[]
  factions?: readonly FactionPriceEntry[]
  negotiator?: Negotiator
  /** What the shop itself pays for it: whoever got it for less would have a friend sell it back, and again. */
  least?: number
  markup?: MarkupMode
  /** Only the DM's screens give it. */
  listDerivation?: PriceFactor[]
}

/** What a buyer pays for one unit at a shop, and for all of them: the very numbers that a purchase charges. */
export function shopPriceBreakdown(
  shop: PricedShop,
  listCopper: number,
  charisma: number | null,
  quantity = 1,
  { events = [], factions = [], negotiator, least = 0, markup = 'descriptions', listDerivation }: ShopPriceOptions = {},
): PriceBreakdown {
  const asking = shopAskingPrice(shop, listCopper, marketEventMultiplier(events), factionMultiplier(factions))
  const unit = Math.max(charismaPrice(asking, charisma), Math.min(asking, least))
  const factors: PriceFactor[] = []
  const running = factionLines(factors, marketEventLines(factors, listCopper, events), factions, 'buy')

  const marked = shop.sellRate === 1 ? running.shown : running.exact.times(shop.sellRate).round()
  if (shop.sellRate !== 1)
    factors.push({
      key: 'markup',
      label: `Shop sells at ${rateText(shop.sellRate)}`,
      percent: factorPercent(shop.sellRate),
      copper: marked - running.shown,
    })
  if (shop.blackMarket) factors.push(blackMarketLine(shopBlackMarketPremium(shop), markup, asking - marked))
  else if (asking !== marked)
    factors.push({ key: 'rounding', label: 'Rounded to whole copper', copper: asking - marked })
  const negotiated = charismaLine(asking, charisma, negotiator?.name)
  if (negotiated && asking + negotiated.copper === unit) factors.push(negotiated)
  else if (negotiated) {
    const { key, label } = negotiated
    factors.push({ key, label: `${label}, but no less than this shop pays for it`, copper: unit - asking })
  }

  return {
    base: { label: 'List price', copper: listCopper },
    ...(listDerivation && { listDerivation }),
    factors,
    unit,
    quantity,
    total: unit * quantity,
    ...(negotiator && { negotiator }),
  }
}

function blackMarketLine(premium: number, mode: MarkupMode, copper: number): PriceFactor {
  const percent = factorPercent(premium)
  const markup = `Black-market markup ${markupPercentText(premium)}`
  const label = markupLabel(premium)
  return mode === 'percentages'
    ? {
        key: 'black-market',
        label: `${markup} (players see the percent)`,
        percent,
        copper,
        player: { label: markup, percent },
      }
    : {
        key: 'black-market',
        label: `${markup} (players see "${label}")`,
        percent,
        copper,
        player: { label: `Black-market markup: ${label}` },
      }
}
