import { useMemo } from 'react'
import { actorGroupIds } from '#model/rules/party/group-members.ts'
import { useLedgerValue, useSeat } from './use-ledger.ts'

/** The groups of the party that this seat travels with. */
export function useSeatGroups(): readonly string[] {
  const seat = useSeat()
  const table = useLedgerValue((campaign) => campaign)
  return useMemo(() => (table ? actorGroupIds(table, seat) : []), [table, seat])
}
