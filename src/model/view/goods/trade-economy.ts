/*
 * Cuts the stored trade economy down to what one viewer may see. Receipts are narrowed to the
 * viewer's own purses first; exchanges, receipts, stock and held goods then decide which
 * commodities are kept, and the last part puts these lists together with the epoch and two
 * settings.
 */
import { unfrozen } from '../../base/frozen.ts'
import { readTradeEconomy, type TradeEconomy } from '../../records/trade/trade-economy.ts'
import { tradeEconomySettingsSchema } from '../../records/trade/trade-economy-settings.ts'
import { ownPurses } from '../setting.ts'
import { viewPart, type Viewing } from '../viewing.ts'
import { shownExchanges } from './exchanges.ts'
import { shownGoodsKeys } from './holdings.ts'
import { shownStock } from './stock.ts'

const economy = ({ table }: Viewing) => readTradeEconomy(table.journal.tradeEconomy)

const shownReceipts = viewPart(
  (viewing) => [economy(viewing).receipts, ownPurses(viewing)],
  (receipts, own) => receipts.filter((receipt) => own.has(receipt.purseId)),
)

/** The goods that something else in the view speaks of. */
export const shownCommodities = viewPart(
  (viewing) => [
    economy(viewing).commodities,
    shownExchanges(viewing),
    shownReceipts(viewing),
    shownStock(viewing),
    shownGoodsKeys(viewing),
  ],
  (commodities, exchanges, receipts, stock, goods) => {
    // One mention is enough, so a commodity that turns up only in one of the viewer's receipts
    // stays listed. Stock lines without a commodity add nothing.
    const used = new Set([
      ...exchanges.flatMap((exchange) => exchange.offers.map((offer) => offer.commodityId)),
      ...receipts.map((receipt) => receipt.commodityId),
      ...unfrozen(stock).flatMap((line) => line.commodityId ?? []),
      ...goods.commodities,
    ])
    return commodities.filter(({ id }) => used.has(id))
  },
)

/** Trade as the viewer takes part in it; how the seasons turn out stays the DM's. */
export const shownTradeEconomy = viewPart(
  (viewing) => [economy(viewing), shownCommodities(viewing), shownExchanges(viewing), shownReceipts(viewing)],
  ({ settings: { enabled, mode }, epoch }, commodities, exchanges, receipts): TradeEconomy => {
    // Only these two settings are carried over; whatever else is stored there is left out before
    // parsing.
    const settings = tradeEconomySettingsSchema.parse({ enabled, mode })
    return { settings, epoch, commodities, exchanges, receipts }
  },
)
