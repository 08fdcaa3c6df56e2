import type { CommandRun } from '../../commands/command-run.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { ensureCityExchanges } from '../../rules/trade/ensure-city-exchanges.ts'

const kinds: readonly string[] = ['market-location', 'market-name-import', 'trade-exchange']

/** A command that makes a city, or leaves one without its exchange, gives it one. */
export function openCityExchanges(after: CampaignTable, { command, before }: CommandRun): CampaignTable {
  const samePlaces = after.journal.market?.locations === before.journal.market?.locations
  return samePlaces && !kinds.includes(command.kind) ? after : ensureCityExchanges(after)
}
