import { useMemo } from 'react'
import { seatStandpoints } from '#model/rules/party/group-members.ts'
import { useLedgerValue, useSeat } from './use-ledger.ts'

/** From where this seat reaches shops, people and all else. */
export function useStandpoints(): readonly string[] {
  const seat = useSeat()
  const table = useLedgerValue((campaign) => campaign)
  return useMemo(() => (table ? seatStandpoints(table, seat) : []), [table, seat])
}
