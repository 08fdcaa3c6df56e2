import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { useMarketHere } from '#ledger/use-standpoints.ts'
import { readTradeEconomy } from '#model/records/trade/trade-economy.ts'
import { exchangesInView, tradingPlaceId } from './exchanges-in-view.ts'

/** The campaign's trade, and the exchanges that this seat may see from where it is. */
export function useTradeView() {
  const seat = useSeat()
  const economy = useLedgerValue(({ journal }) => readTradeEconomy(journal.tradeEconomy))
  const market = useMarketHere()
  const exchanges = useLedgerValue((table) => exchangesInView(table, seat))
  const placeId = useLedgerValue((table) => tradingPlaceId(table, seat))
  return economy && market && exchanges && { economy, market, exchanges, placeId, dm: seat.role === 'dm' }
}
