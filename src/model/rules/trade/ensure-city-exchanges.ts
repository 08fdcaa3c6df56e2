/*
 * Fills in an exchange, with its treasury purse, for each city that has none. missingExchanges
 * works out the new ones first; they and their purses then join a new table together, since an
 * exchange refers to its treasury by purseId.
 */
import { deepFreeze } from '../../base/frozen.ts'
import { byId } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { emptyTradeEconomy, readTradeEconomy } from '../../records/trade/trade-economy.ts'
import type { TradeExchange } from '../../records/trade/trade-exchange.ts'
import { cityExchangeId, defaultCityExchange, exchangeTreasuryPurse } from './city-exchange.ts'

/** Gives every city without an exchange one of its own. The very same table when none lacks it. */
export function ensureCityExchanges(table: CampaignTable): CampaignTable {
  const missing = missingExchanges(table)
  if (missing.length === 0) return table
  const { purses, journal } = table
  const economy = journal.tradeEconomy ?? emptyTradeEconomy()
  const tradeEconomy = { ...economy, exchanges: [...economy.exchanges, ...missing] }
  return deepFreeze({
    ...table,
    purses: [...purses, ...missing.map(exchangeTreasuryPurse)],
    journal: { ...journal, tradeEconomy },
  })
}

function missingExchanges(table: CampaignTable): TradeExchange[] {
  const { exchanges } = readTradeEconomy(table.journal.tradeEconomy)
  // An exchange in one of the city's areas, or one without a place, isn't the city's own.
  const served = new Set(exchanges.map((exchange) => exchange.locationId))
  const cities = readMarket(table.journal.market).locations.filter(({ id, kind }) => kind === 'city' && !served.has(id))
  if (cities.length === 0) return []

  // One set holds the ids of purses and exchanges alike. It grows with each city below, so two new
  // exchanges can't collide with each other either.
  const taken = new Set([...table.purses.map(({ id }) => id), ...exchanges.flatMap(({ id, purseId }) => [id, purseId])])
  // Sorting keeps the numbered ids from depending on the order in which the cities are stored.
  return cities.toSorted(byId).map((city) => {
    const id = freeExchangeId(cityExchangeId(city.id), taken)
    taken.add(id).add(treasuryId(id))
    return defaultCityExchange(city, id, treasuryId(id))
  })
}

const treasuryId = (exchangeId: string) => `${exchangeId}-treasury`

function freeExchangeId(base: string, taken: ReadonlySet<string>): string {
  // Tries the base, then base-1, base-2 and so on, until the id and its treasury's id are both
  // free.
  let id = base
  for (let next = 1; taken.has(id) || taken.has(treasuryId(id)); next += 1) id = `${base}-${next}`
  return id
}
