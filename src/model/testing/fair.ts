/*
 * Lays a small trading region over the test campaign: one exchange, one commodity and the places
 * around them. The wheat, its offer and the exchange are linked by id, and the exchange trades
 * from the purse "chest". Tests take a table from fair and then the matching quote terms from
 * wheatTerms.
 */
import type { CampaignTable } from '../records/campaign-table.ts'
import type { Journal } from '../records/journal/journal.ts'
import type { Commodity } from '../records/trade/commodity.ts'
import { emptyTradeEconomy, type TradeEconomy } from '../records/trade/trade-economy.ts'
import type { ExchangeOffer, TradeExchange } from '../records/trade/trade-exchange.ts'
import { tradeQuoteFingerprint } from '../rules/trade/trade-fingerprints.ts'
import { campaign, purse } from './campaign.ts'

/**
 * Most places lie in the coast region; the region itself and the docks override the parent.
 */
const place = { description: '', parentId: 'coast' } as const

export const wheat: Commodity = {
  id: 'wheat',
  name: 'Wheat',
  unit: 'sack',
  description: '',
  category: 'provisions',
  baseCopper: 30,
  weight: 10,
  active: true,
}

/**
 * Stock sits exactly at its target and supply equals demand, so the offer starts in balance,
 * asking the base price of 30.
 */
export const wheatOffer: ExchangeOffer = {
  commodityId: 'wheat',
  stock: 10,
  targetStock: 10,
  capacity: 20,
  supply: 100,
  demand: 100,
  askCopper: 30,
  bidCopper: 20,
  lockPrice: false,
  lockStock: false,
  lockIndices: false,
}

export const corner: TradeExchange = {
  id: 'corner',
  name: 'Corn Exchange',
  locationId: 'port',
  purseId: 'chest',
  open: true,
  visible: true,
  notes: '',
  offers: [wheatOffer],
}

/** A port whose exchange trades in wheat; Ana and the party's fund are at its docks. */
export function fair({
  economy = {},
  journal = {},
  ...stores
}: Partial<Omit<CampaignTable, 'journal'>> & { economy?: Partial<TradeEconomy>; journal?: Partial<Journal> } = {}) {
  // The settings are split off so that enabled can be switched on while the other defaults stay.
  // Settings given in economy replace the whole object, enabled included.
  const { settings, ...empty } = emptyTradeEconomy()
  return campaign({
    purses: [
      purse({ copper: 1000 }),
      purse({ id: 'fund', name: 'Party fund', kind: 'party', copper: 500 }),
      purse({ id: 'chest', name: 'Corn chest', control: 'npc', nonParty: true, copper: 100 }),
    ],
    ...stores,
    journal: {
      market: {
        currentLocationId: 'docks',
        locations: [
          { ...place, id: 'coast', name: 'Coast', kind: 'region', parentId: null },
          { ...place, id: 'port', name: 'Port', kind: 'city' },
          { ...place, id: 'docks', name: 'Docks', kind: 'area', parentId: 'port' },
          { ...place, id: 'mill', name: 'Mill', kind: 'town' },
        ],
      },
      tradeEconomy: {
        ...empty,
        settings: { ...settings, enabled: true },
        commodities: [wheat],
        exchanges: [corner],
        ...economy,
      },
      ...journal,
    },
  })
}

/** The terms of the fair's wheat as somebody sees them. */
export function wheatTerms({ journal }: CampaignTable, exchangeId = 'corner') {
  // An unknown exchange id borrows the record of corner for the fingerprint, but the id returned
  // is still the one asked for.
  const economy = journal.tradeEconomy ?? emptyTradeEconomy()
  const exchange = economy.exchanges.find(({ id }) => id === exchangeId) ?? corner
  // The fingerprint uses the first commodity, while the id returned is fixed to wheat. A test that
  // adds commodities has to keep wheat in front. Terms belong to the table they were read from, so
  // take them again after a change.
  const before = tradeQuoteFingerprint(economy, exchange, economy.commodities[0] ?? wheat)
  return { exchangeId, commodityId: 'wheat', before }
}
