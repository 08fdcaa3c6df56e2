/*
 * Lets the DM change the campaign's economy: its settings, one commodity, or many at once. Each
 * `run` gets the economy from `configureTrade` and changes it in place. It then returns what was
 * there beforehand, against which the command's terms can hold what the DM saw.
 */
import { must } from '../../base/refusal.ts'
import { withReplaced } from '../../base/with-replaced.ts'
import { tradeCommandFields } from '../../records/trade/trade-command-fields.ts'
import { readTradeEconomy } from '../../records/trade/trade-economy.ts'
import { planCommodityImport } from '../../rules/trade/commodity-import.ts'
import { ensureCityExchanges } from '../../rules/trade/ensure-city-exchanges.ts'
import { commodityCatalogueFingerprint } from '../../rules/trade/trade-fingerprints.ts'
import { defineCommand } from '../define-command.ts'
import { configureTrade, describeReason, economyChanged, onlyDm } from './configure-trade.ts'

/** The DM sets how the campaign trades, if at all. */
export const tradeSettings = defineCommand({
  kind: 'trade-settings',
  onlyDm,
  // Cities from before there was trade have no exchange yet.
  closingStep: ensureCityExchanges,
  schema: tradeCommandFields['trade-settings'],
  describe: describeReason,
  terms: economyChanged,
  run(context, { settings, reason }) {
    const economy = configureTrade(context, reason)
    economy.settings = settings
    // Read from `context.before`, since `economy.settings` already holds the new value.
    return readTradeEconomy(context.before.journal.tradeEconomy).settings
  },
})

/** The DM defines goods to trade in, or changes them. */
export const tradeCommodity = defineCommand({
  kind: 'trade-commodity',
  onlyDm,
  schema: tradeCommandFields['trade-commodity'],
  describe: describeReason,
  terms: economyChanged,
  run(context, { commodity, reason }) {
    const economy = configureTrade(context, reason)
    const current = economy.commodities.find(({ id }) => id === commodity.id)
    // Only matters where `current` exists; for a new commodity the check below passes at
    // `!current`.
    const isSameGood = current?.unit === commodity.unit && current.materialKey === commodity.materialKey
    const isIt = ({ commodityId }: { commodityId?: string }) => commodityId === commodity.id
    // Unit and material stay open until a receipt or a holding names the commodity, because
    // quantities recorded there are told in that unit. Other fields, such as the weight, may
    // change even then.
    must(
      !current || isSameGood || !(economy.receipts.some(isIt) || context.before.holdings.some(isIt)),
      "A traded commodity's unit and material identity are permanent. Create a new commodity for a different unit.",
    )
    economy.commodities = withReplaced(economy.commodities, current, commodity)
    return current
  },
})

/** The DM adds many goods at once. Those that are there stay as they are. */
export const tradeCommodityImport = defineCommand({
  kind: 'trade-commodity-import',
  onlyDm,
  schema: tradeCommandFields['trade-commodity-import'],
  describe: describeReason,
  terms: economyChanged,
  run(context, { commodities, reason }) {
    const economy = configureTrade(context, reason)
    // Goods that are already there aren't among the additions, so sending wheat and rye where
    // wheat exists appends rye alone.
    economy.commodities.push(...planCommodityImport(economy, commodities).additions)
    // The fingerprint is of the catalogue before the import. Taken from `economy` here, it would
    // include the additions and no longer match what the DM saw.
    return commodityCatalogueFingerprint(readTradeEconomy(context.before.journal.tradeEconomy))
  },
})
