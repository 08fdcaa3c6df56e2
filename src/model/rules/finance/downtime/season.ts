import { readTradeEconomy } from '../../../records/trade/trade-economy.ts'
import { planTradeSeason } from '../../trade/season/plan-season.ts'
import type { DowntimeStep } from './downtime-step.ts'

/** Prices turn with the season, as the market stands after all the rest. */
export const turnSeason: DowntimeStep = ({ table, seasonId }) =>
  seasonId !== undefined && readTradeEconomy(table.journal.tradeEconomy).settings.enabled
    ? { tradeSeason: planTradeSeason(table, seasonId) }
    : {}
