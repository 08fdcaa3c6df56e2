import { emptyCoins } from '../../base/money/coins.ts'
import { sameCanonical } from '../../base/canonical-json.ts'
import { cutText } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { MarketLocation } from '../../records/places/market-location.ts'
import type { TradeExchange } from '../../records/trade/trade-exchange.ts'

type City = Pick<MarketLocation, 'id' | 'name'>

export function defaultExchangeName({ name }: Pick<City, 'name'>): string {
  return `${cutText(name, 125)} Trade Exchange`
}

/** The exchange that a city has until the DM makes something of it. */
export function defaultCityExchange(city: City, id: string, purseId: string): TradeExchange {
  return {
    id,
    purseId,
    defaultCityId: city.id,
    name: defaultExchangeName(city),
    locationId: city.id,
    open: true,
    visible: true,
    notes: '',
    offers: [],
  }
}

export function exchangeTreasuryPurse({ purseId, name }: Pick<TradeExchange, 'purseId' | 'name'>): Purse {
  return {
    id: purseId,
    name: `${cutText(name, 145)} treasury`,
    kind: 'character',
    control: 'npc',
    nonParty: true,
    coins: emptyCoins(),
  }
}

/** The same on every device, so that two that open a city's exchange open the same one. */
export function cityExchangeId(cityId: string): string {
  return `city-exchange-${cutText(cityId, 100)}-${shortHash(cityId)}`
}

/** FNV-1a in 32 bits. The ids of stored exchanges were made with it: it can't be another. */
function shortHash(text: string): string {
  let hash = 2_166_136_261
  for (let index = 0; index < text.length; index += 1) hash = Math.imul(hash ^ text.charCodeAt(index), 16_777_619)
  return (hash >>> 0).toString(16)
}

/** A city's own exchanges that are as they were made, down to their treasuries: those still follow the city. */
export function untouchedCityExchanges(table: CampaignTable, city: City): TradeExchange[] {
  const exchanges = table.journal.tradeEconomy?.exchanges ?? []
  return exchanges.filter(
    (exchange) =>
      exchange.defaultCityId === city.id &&
      sameCanonical(exchange, defaultCityExchange(city, exchange.id, exchange.purseId)) &&
      sameCanonical(
        table.purses.find((purse) => purse.id === exchange.purseId),
        exchangeTreasuryPurse(exchange),
      ),
  )
}
