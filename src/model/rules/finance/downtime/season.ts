import { readTradeEconomy } from '../../../records/trade/trade-economy.ts'
import { tableAfterTrades } from '../../estates/days/estate-outcome.ts'
import { planTradeSeason } from '../../trade/season/plan-season.ts'
import type { DowntimeStep } from './downtime-step.ts'

/** Prices turn with the season, as the market stands after all the rest. */
export const turnSeason: DowntimeStep = ({ table, seasonId }, { estates }) =>
  seasonId !== undefined && readTradeEconomy(table.journal.tradeEconomy).settings.enabled
    ? { tradeSeason: planTradeSeason(tableAfterTrades(table, estates), seasonId) }
    : {}
