import { must } from '../../base/refusal.ts'
import { tradeCommandFields } from '../../records/trade/trade-command-fields.ts'
import { isServiceHolding } from '../../rules/market/merchant-buys.ts'
import { stockLinkFingerprint } from '../../rules/trade/trade-fingerprints.ts'
import { isTradeGoods } from '../../rules/trade/trade-goods.ts'
import { defineCommand } from '../define-command.ts'
import { configureTrade, mustBeFresh } from './configure-trade.ts'

/** The DM says which commodity somebody's goods are: exchanges buy them then. */
export const tradeBind = defineCommand({
  kind: 'trade-bind',
  schema: tradeCommandFields['trade-bind'],
  describe: () => 'Link goods to a commodity',
  run(context, { kind, holdingId, before, commodityId }) {
    const commodity = configureTrade(context, kind).commodities.find(({ id }) => id === commodityId)
    const holding = context.find('holdings', holdingId)
    mustBeFresh(holding && commodity && isTradeGoods(holding) && (holding.commodityId ?? null) === before)
    must(
      !holding.materialKey || holding.materialKey === commodity.materialKey,
      'Goods must retain their reviewed construction material identity.',
    )
    holding.commodityId = commodityId
    if (commodity.materialKey) holding.materialKey = commodity.materialKey
    holding.weight ??= commodity.weight
  },
})

/** The DM lets what a shop sells of a line count in an exchange's season, or no longer. */
export const tradeStockLink = defineCommand({
  kind: 'trade-stock-link',
  schema: tradeCommandFields['trade-stock-link'],
  describe: () => 'Link a shop’s goods to an exchange',
  run(context, { kind, stockId, before, exchangeId, commodityId }) {
    configureTrade(context, kind)
    const line = context.find('stock', stockId)
    must(!line || !commodityId || !isServiceHolding(line), 'Services cannot be linked to physical trade commodities.')
    mustBeFresh(line && stockLinkFingerprint(line) === before)
    must((exchangeId === null) === (commodityId === null), 'Select both an exchange and a commodity, or clear both.')
    if (exchangeId && commodityId) Object.assign(line, { tradeExchangeId: exchangeId, commodityId })
    else {
      delete line.tradeExchangeId
      delete line.commodityId
    }
  },
})
