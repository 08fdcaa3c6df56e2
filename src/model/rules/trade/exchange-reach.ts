import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Holding } from '../../records/items/holding.ts'
import { currentCity, isLocationWithin } from '../../records/places/location-chain.ts'
import type { MarketState } from '../../records/places/market-state.ts'
import type { TradeExchange } from '../../records/trade/trade-exchange.ts'
import { groupIsWithin, groupMarket } from '../party/party-groups.ts'

/** Why no player trades on a device of their own: the exchange would never hear of it. */
export const noTradeOnPlayerLink =
  "Exchanges trade on the DM's device or in a shared room. Ask the DM to trade for your character."

/** Whether one of these groups can trade at an exchange: at its place or inside it; one without a place is in every city. */
export function exchangeReachable(
  table: CampaignTable,
  exchange: Pick<TradeExchange, 'locationId'>,
  groupIds: readonly string[],
): boolean {
  return groupIds.some((groupId) =>
    exchange.locationId === null
      ? currentCity(groupMarket(table, groupId)) !== undefined
      : groupIsWithin(table, groupId, exchange.locationId),
  )
}

/** The same for a property's manager, who goes nowhere else. */
export function exchangeServes(
  market: MarketState,
  exchange: Pick<TradeExchange, 'locationId'>,
  currentLocationId: MarketState['currentLocationId'],
): boolean {
  return exchange.locationId === null
    ? currentCity({ ...market, currentLocationId }) !== undefined
    : isLocationWithin(market, currentLocationId, exchange.locationId)
}

/** Whether what lies at a property can trade there. The party can be in several towns, and its fund with all of them. */
export function isBesideExchange(
  market: MarketState,
  exchange: Pick<TradeExchange, 'locationId'>,
  property: Pick<Holding, 'locationId'>,
): boolean {
  return (
    exchange.locationId === null ||
    isLocationWithin(market, property.locationId, exchange.locationId) ||
    isLocationWithin(market, exchange.locationId, property.locationId ?? '')
  )
}
