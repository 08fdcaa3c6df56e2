import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import type { MarketLocation } from '../../records/places/market-location.ts'
import { defaultExchangeName, exchangeTreasuryPurse, untouchedCityExchanges } from './city-exchange.ts'

/** A city's own exchange goes by the city's name until somebody makes something of it. */
export function renameUntouchedCityExchanges(
  draft: TableDraft,
  before: CampaignTable,
  city: MarketLocation,
  renamed: MarketLocation,
): void {
  for (const { id, purseId } of untouchedCityExchanges(before, city)) {
    const exchange = draft.journal.tradeEconomy?.exchanges.find((candidate) => candidate.id === id)
    const treasury = draft.purses.find((candidate) => candidate.id === purseId)
    if (!exchange || !treasury) continue
    exchange.name = defaultExchangeName(renamed)
    treasury.name = exchangeTreasuryPurse(exchange).name
  }
}

/** The city goes, and with it its own exchange, if nobody ever had to do with that. */
export function removeUntouchedCityExchanges(draft: TableDraft, before: CampaignTable, city: MarketLocation): void {
  for (const { id, purseId } of untouchedCityExchanges(before, city)) {
    const economy = draft.journal.tradeEconomy
    if (!economy || referencesAnyId(withoutExchange(before, id, purseId), new Set([id, purseId]))) continue
    economy.exchanges = economy.exchanges.filter((exchange) => exchange.id !== id)
    draft.purses = draft.purses.filter((purse) => purse.id !== purseId)
  }
}

/**
 * The campaign as it would be without an exchange. What was worked out for the whole market names every exchange: that
 * isn't to have had to do with one.
 */
function withoutExchange(table: CampaignTable, id: string, purseId: string): CampaignTable {
  const { tradeEconomy, finance, nextSeason: _, ...journal } = table.journal
  if (!tradeEconomy) return table
  const exchanges = tradeEconomy.exchanges.filter((exchange) => exchange.id !== id)
  return {
    ...table,
    purses: table.purses.filter((purse) => purse.id !== purseId),
    journal: {
      ...journal,
      tradeEconomy: { ...tradeEconomy, exchanges },
      ...(finance && { finance: { ...finance, downtime: [] } }),
    },
  }
}

/** Whether any text in a value, however deep, is one of these ids. */
function referencesAnyId(value: unknown, ids: ReadonlySet<string>): boolean {
  if (typeof value === 'string') return ids.has(value)
  if (typeof value !== 'object' || value === null) return false
  return Object.values(value).some((part) => referencesAnyId(part, ids))
}
