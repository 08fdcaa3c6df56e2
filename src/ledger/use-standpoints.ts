import { useMemo } from 'react'
import { currentCity } from '#model/records/places/location-chain.ts'
import type { MarketState } from '#model/records/places/market-state.ts'
import { isNowhere, seatStandpoints } from '#model/rules/party/group-members.ts'
import { groupPlaceLabel } from '#model/rules/party/group-summaries.ts'
import { groupHasMapPosition, groupMarket } from '#model/rules/party/party-groups.ts'
import { useLedgerValue, useSeat, useTable } from './use-ledger.ts'

/** From where this seat reaches shops, people and all else. */
export function useStandpoints(): readonly string[] {
  const seat = useSeat()
  const table = useTable()
  return useMemo(() => (table ? seatStandpoints(table, seat) : []), [table, seat])
}

/** The campaign's places as seen from where this seat is; of several characters, from a city if one of them is there. */
export function useMarketHere(): MarketState | undefined {
  const seat = useSeat()
  return useLedgerValue((table) => {
    const markets = seatStandpoints(table, seat).map((id) => groupMarket(table, id))
    return (seat.role === 'dm' ? undefined : markets.find(currentCity)) ?? markets[0]
  })
}

/** Where this seat is while no place is within its reach, such as "At sea · The Gull". */
export function usePlacelessLabel(): string | undefined {
  const seat = useSeat()
  return useLedgerValue((table) => {
    const standpoints = seatStandpoints(table, seat)
    const isPlaceless = standpoints.every((id) => isNowhere(table, id) || groupHasMapPosition(table, id))
    return isPlaceless ? groupPlaceLabel(table, standpoints[0] ?? '') : undefined
  })
}
