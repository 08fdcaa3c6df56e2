import type { Actor } from '#model/records/actor.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readTradeEconomy } from '#model/records/trade/trade-economy.ts'
import type { TradeExchange } from '#model/records/trade/trade-exchange.ts'
import { seatStandpoints } from '#model/rules/party/group-members.ts'
import { groupPlace } from '#model/rules/party/party-groups.ts'
import { exchangeReachable } from '#model/rules/trade/exchange-reach.ts'

type Viewer = Pick<Actor, 'role' | 'purseIds'>

/** The exchanges that somebody may see from where they are. */
export function exchangesInView(table: CampaignTable, viewer: Viewer): readonly TradeExchange[] {
  const { exchanges } = readTradeEconomy(table.journal.tradeEconomy)
  if (viewer.role === 'dm') return exchanges
  const groupIds = seatStandpoints(table, viewer)
  return exchanges.filter((exchange) => exchange.visible && exchangeReachable(table, exchange, groupIds))
}

/** Where somebody can trade as things stand: in a city, or at an exchange anywhere else. Nothing where they can't. */
export function tradingPlaceId(table: CampaignTable, viewer: Viewer): string | undefined {
  const within = [{ locationId: null }, ...exchangesInView(table, viewer)]
  const standpoint = seatStandpoints(table, viewer).find((groupId) =>
    within.some((exchange) => exchangeReachable(table, exchange, [groupId])),
  )
  return standpoint === undefined ? undefined : (groupPlace(table, standpoint).locationId ?? undefined)
}

/** In how many goods they trade. */
export function countGoodsInView(table: CampaignTable, viewer: Viewer): number {
  const offered = new Set(
    exchangesInView(table, viewer).flatMap(({ offers }) => offers.map(({ commodityId }) => commodityId)),
  )
  return readTradeEconomy(table.journal.tradeEconomy).commodities.filter(({ id }) => offered.has(id)).length
}
