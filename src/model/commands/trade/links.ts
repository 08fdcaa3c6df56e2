/*
 * Ties goods and shop lines to commodities so that exchanges can deal with them. One command marks
 * a single holding; the other links a stock line to an exchange and a commodity, or clears both.
 * Each compares the present link with the one the DM saw, checks the rules and only then writes to
 * the item.
 */
import { findById } from '../../base/index-of-id.ts'
import { must } from '../../base/refusal.ts'
import { tradeCommandFields } from '../../records/trade/trade-command-fields.ts'
import { isServiceHolding } from '../../rules/market/merchant-buys.ts'
import { stockLinkFingerprint } from '../../rules/trade/trade-fingerprints.ts'
import { isTradeGoods } from '../../rules/trade/trade-goods.ts'
import { defineCommand } from '../define-command.ts'
import { configureTrade, economyChanged, onlyDm } from './configure-trade.ts'

/** The DM says which commodity somebody's goods are: exchanges buy them then. */
export const tradeBind = defineCommand({
  kind: 'trade-bind',
  onlyDm,
  schema: tradeCommandFields['trade-bind'],
  describe: () => 'Link goods to a commodity',
  // Only the link itself is compared, so other changes to the holding don't get in the way.
  terms: ({ holdings }, { holdingId, before }) => ({
    [economyChanged]: [findById(holdings, holdingId)?.commodityId, before],
  }),
  // The command sends no reason, so its kind stands in the history instead.
  run(context, { kind, holdingId, commodityId }) {
    const commodity = configureTrade(context, kind).commodities.find(({ id }) => id === commodityId)
    const holding = context.find('holdings', holdingId)
    must(holding && commodity && isTradeGoods(holding), economyChanged)
    // Goods with no material key may take any commodity; those with one need exactly the same key.
    must(
      !holding.materialKey || holding.materialKey === commodity.materialKey,
      'Goods must retain their reviewed construction material identity.',
    )
    holding.commodityId = commodityId
    if (commodity.materialKey) holding.materialKey = commodity.materialKey
    // Only a missing weight is filled in. A weight of 0 stays as it is.
    holding.weight ??= commodity.weight
  },
})

/** The DM lets what a shop sells of a line count in an exchange's season, or no longer. */
export const tradeStockLink = defineCommand({
  kind: 'trade-stock-link',
  onlyDm,
  schema: tradeCommandFields['trade-stock-link'],
  describe: () => 'Link a shop’s goods to an exchange',
  // A fingerprint stands for the line, and a line that is gone gives undefined.
  terms({ stock }, { stockId, before }) {
    const line = findById(stock, stockId)
    return { [economyChanged]: [line && stockLinkFingerprint(line), before] }
  },
  run(context, { kind, stockId, exchangeId, commodityId }) {
    configureTrade(context, kind)
    const line = context.find('stock', stockId)
    // Applies only when linking, so clearing a link is open to services too. A missing line passes
    // here and is refused by the next check.
    must(!line || !commodityId || !isServiceHolding(line), 'Services cannot be linked to physical trade commodities.')
    must(line, economyChanged)
    // A half link, such as an exchange without a commodity, is refused.
    must((exchangeId === null) === (commodityId === null), 'Select both an exchange and a commodity, or clear both.')
    if (exchangeId && commodityId) Object.assign(line, { tradeExchangeId: exchangeId, commodityId })
    else {
      // The fields are removed, not set to null, so that an unlinked line has neither of them.
      delete line.tradeExchangeId
      delete line.commodityId
    }
  },
})
