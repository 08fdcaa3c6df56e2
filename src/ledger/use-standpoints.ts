import { useMemo } from 'react'
import { currentCity } from '#model/records/places/location-chain.ts'
import type { MarketState } from '#model/records/places/market-state.ts'
import { seatStandpoints } from '#model/rules/party/group-members.ts'
import { groupMarket } from '#model/rules/party/party-groups.ts'
import { useLedgerValue, useSeat } from './use-ledger.ts'

/** From where this seat reaches shops, people and all else. */
export function useStandpoints(): readonly string[] {
  const seat = useSeat()
  const table = useLedgerValue((campaign) => campaign)
  return useMemo(() => (table ? seatStandpoints(table, seat) : []), [table, seat])
}

/** The campaign's places as seen from where this seat is; of several characters, from a city if one of them is there. */
export function useMarketHere(): MarketState | undefined {
  const seat = useSeat()
  return useLedgerValue((table) => {
    const markets = (seat.role === 'dm' ? [undefined] : seatStandpoints(table, seat)).map((id) =>
      groupMarket(table, id),
    )
    return markets.find(currentCity) ?? markets[0]
  })
}
