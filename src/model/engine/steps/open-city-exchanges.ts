import type { CommandRun } from '../../commands/command-run.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { ensureCityExchanges } from '../../rules/trade/ensure-city-exchanges.ts'

/** Where places changed, every city that lacks its exchange gets one. */
export function openCityExchanges(after: CampaignTable, { before }: CommandRun): CampaignTable {
  const samePlaces = after.journal.market?.locations === before.journal.market?.locations
  return samePlaces ? after : ensureCityExchanges(after)
}
