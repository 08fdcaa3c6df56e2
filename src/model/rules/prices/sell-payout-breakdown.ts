/*
 * Works out what a shop pays for a holding and records each step as a line. Events and faction
 * standing come first, then the shop's buy rate, and then limits that can only lower the amount.
 * Each limit is measured against what the earlier ones left, so their order matters. The lines
 * must add up from the lot value to the unit price, whichever rules apply.
 */
import { Exact } from '../../base/money/exact.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import type { Holding } from '../../records/items/holding.ts'
import type { Shop } from '../../records/shops/shop.ts'
import { toldValue } from '../items/told-holding.ts'
import { merchantBuysCategory, offListPercent } from '../market/merchant-buys.ts'
import type { SaleLimit } from '../settlements/settlement-limits.ts'
import { copperText, factorPercent, type PriceBreakdown, type PriceFactor, rateText } from './price-breakdown.ts'
import { factionMultiplier, type FactionPriceEntry, marketEventMultiplier, type PriceEvent } from './price-rates.ts'
import { factionLines, marketEventLines } from './rate-lines.ts'
import { shopAskingPrice } from './shop-price-breakdown.ts'

interface SellPayoutOptions {
  events?: readonly PriceEvent[]
  factions?: readonly FactionPriceEntry[]
  settlementLimit?: SaleLimit | undefined
  /** The DM sells past the limit, and is told so. */
  settlementExempt?: boolean
}

type BuyingShop = Pick<Shop, 'buyRate'> & Partial<Shop>

/** What a shop pays for one unit of a holding, and for all that are sold. */
export function sellPayoutBreakdown(
  shop: BuyingShop,
  value: number,
  quantity = 1,
  holding?: Holding,
  { events = [], factions = [], settlementLimit, settlementExempt }: SellPayoutOptions = {},
): PriceBreakdown {
  // An unidentified item counts at the value players were told, or 0 if there is none; the value
  // passed in is ignored.
  const lotValue = holding?.unidentified ? (toldValue(holding) ?? 0) : value
  const factors: PriceFactor[] = []
  const running = factionLines(factors, marketEventLines(factors, lotValue, events), factions, 'sell')

  const [eventRate, factionRate] = [marketEventMultiplier(events), factionMultiplier(factions)]
  // Starts again from the lot value with the limited rates and rounds once, so the rounding of the
  // lines above cannot build up in the price.
  let unit = Math.max(0, Exact.of(lotValue).times(eventRate).over(factionRate).times(shop.buyRate).round())
  // At a buy rate of 1 any difference left is mere rounding. If nothing moved, no line is written.
  if (unit !== running.shown)
    factors.push(
      shop.buyRate === 1
        ? { key: 'rounding', label: 'Rounded to whole copper', copper: unit - running.shown }
        : {
            key: 'buy-rate',
            label: `Shop buys at ${rateText(shop.buyRate)}`,
            percent: factorPercent(shop.buyRate),
            copper: unit - running.shown,
          },
    )
  // The line takes the difference from the old unit, so it must be pushed before unit changes.
  const limitTo = (copper: number, line: Omit<PriceFactor, 'copper'>) => {
    factors.push({ ...line, copper: copper - unit })
    unit = copper
  }

  const offList = offListPercent(shop)
  if (holding && shop.category && offList > 0 && !merchantBuysCategory(holding, shop))
    limitTo(Exact.of(unit).times(offList).over(100).floor(), {
      key: 'off-list',
      label: `Not on its buy list: ${offList}% of its rate (rounded down)`,
      percent: offList - 100,
    })
  // Compared after the off-list cut: 900 at 50% is 450, which a limit of 500 leaves alone.
  if (shop.purchaseLimit !== undefined && shop.purchaseLimit < unit)
    limitTo(shop.purchaseLimit, {
      key: 'purchase-limit',
      label: `Pays at most ${copperText(shop.purchaseLimit)} for one item`,
    })
  // Uses the same event and faction rates as the payout, but multiplies by the faction rate where
  // the payout divides. A missing sell rate counts as 1.
  const asking = shopAskingPrice({ ...shop, sellRate: shop.sellRate ?? 1 }, lotValue, eventRate, factionRate)
  // Or buying from a shop and selling back to it would make money out of nothing.
  if (unit > asking)
    limitTo(asking, {
      key: 'asking-cap',
      label: `Capped at what this shop charges the seller for it (${copperText(asking)})`,
    })

  const outcome: Pick<PriceBreakdown, 'refused' | 'warning'> = {}
  // The settlement comes last, so its message names what this shop would really have paid. An
  // exempt DM is warned in either mode, and the price stays.
  if (settlementLimit && unit > settlementLimit.copper) {
    const { place, mode } = settlementLimit
    const limit = formatCopper(settlementLimit.copper)
    if (settlementExempt) {
      const players = mode === 'refuse' ? 'players would be refused.' : `players would be paid ${limit} each.`
      outcome.warning = `Over ${place}'s limit of ${limit} for one item; ${players} You're the DM, so this sale goes through at ${formatCopper(unit)} each.`
    } else if (mode === 'refuse') {
      outcome.refused = `Shops in ${place} pay at most ${limit} for one item; this one would fetch ${formatCopper(unit)}, so this shop won't buy it.`
    } else {
      limitTo(settlementLimit.copper, {
        key: 'settlement-limit',
        label: `Shops in ${place} pay at most ${limit} for one item`,
      })
    }
  }
  // A refusal or warning travels beside the price and does not change unit or total.
  return { base: { label: 'Lot value', copper: lotValue }, factors, unit, quantity, total: unit * quantity, ...outcome }
}
