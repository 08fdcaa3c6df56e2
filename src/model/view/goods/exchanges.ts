/*
 * Chooses the exchanges that a viewer gets: those marked visible that can be reached from where
 * the viewer's side stands. With trade switched off the list is empty, whatever the exchanges say.
 */
import { readTradeEconomy } from '../../records/trade/trade-economy.ts'
import { exchangeReachable } from '../../rules/trade/exchange-reach.ts'
import { ownStandpoints, setting } from '../setting.ts'
import { viewPart } from '../viewing.ts'

/** The trade exchanges within reach, while the campaign has trade. */
export const shownExchanges = viewPart(
  (viewing) => [
    setting(viewing),
    ownStandpoints(viewing),
    readTradeEconomy(viewing.table.journal.tradeEconomy).settings.enabled,
  ],
  (table, groupIds, enabled) =>
    readTradeEconomy(table.journal.tradeEconomy).exchanges.filter(
      (exchange) => enabled && exchange.visible && exchangeReachable(table, exchange, groupIds),
    ),
)

/**
 * Follows the list above, so it is empty too while trade is off.
 */
export const shownExchangeIds = viewPart(
  (viewing) => [shownExchanges(viewing)],
  (exchanges): ReadonlySet<string> => new Set(exchanges.map(({ id }) => id)),
)
