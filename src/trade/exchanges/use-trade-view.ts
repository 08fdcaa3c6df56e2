import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { useMarketHere } from '#ledger/use-standpoints.ts'
import { readTradeEconomy } from '#model/records/trade/trade-economy.ts'
import { seatStandpoints } from '#model/rules/party/group-members.ts'
import { exchangeReachable } from '#model/rules/trade/exchange-reach.ts'

/** The campaign's trade, and the exchanges that this seat may see from where it is. */
export function useTradeView() {
  const seat = useSeat()
  const dm = seat.role === 'dm'
  const economy = useLedgerValue(({ journal }) => readTradeEconomy(journal.tradeEconomy))
  const market = useMarketHere()
  const exchanges = useLedgerValue((table) => {
    const all = readTradeEconomy(table.journal.tradeEconomy).exchanges
    if (dm) return all
    const groupIds = seatStandpoints(table, seat)
    return all.filter((exchange) => exchange.visible && exchangeReachable(table, exchange, groupIds))
  })
  return economy && market && exchanges && { economy, market, exchanges, dm }
}
