/*
 * Turns the campaign's trade exchanges into rows for the place where one group stands, with reach
 * judged for that group alone.
 */
import { countOf } from '../../base/text.ts'
import { readTradeEconomy } from '../../records/trade/trade-economy.ts'
import { exchangeReachable } from '../trade/exchange-reach.ts'
import type { HereRow, Surroundings } from './place-service-row.ts'

export function exchangesHere({ table, viewer, groupId }: Surroundings): HereRow[] {
  const { exchanges, settings } = readTradeEconomy(table.journal.tradeEconomy)
  return exchanges.flatMap((exchange): HereRow[] => {
    const { id, name: label, offers, open, visible } = exchange
    const isShown = visible && settings.enabled
    // Reach binds the DM too, and only the visibility test is waived for that role. With trade
    // disabled, a visible exchange disappears for players and gives the DM a row with dmOnly true.
    if (!exchangeReachable(table, exchange, [groupId]) || (!isShown && viewer.role !== 'dm')) return []
    return [
      {
        reference: { kind: 'exchange', id },
        label,
        group: 'shops',
        kind: 'Trade',
        detail: `${countOf(offers.length, 'good')} quoted${open ? '' : ' · closed'}`,
        action: 'Trade',
        dmOnly: !isShown,
      },
    ]
  })
}
