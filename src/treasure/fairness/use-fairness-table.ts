import { useDeferredValue, useMemo } from 'react'
import { useArchivesRead } from '#ledger/archives/use-archives.ts'
import { useLedgerState, useSeat, useTable } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { FairnessViewer } from '#model/rules/treasure/fairness/standing.ts'

/** The campaign, and who looks at it, as soon as everything that counts is read. */
export function useFairnessTable(): { table: CampaignTable; viewer: FairnessViewer } | undefined {
  const { ready } = useLedgerState()
  const table = useTable()
  const areArchivesRead = useArchivesRead()
  // What years came to is worked out and drawn in steps, between which the page answers.
  const isRead = useDeferredValue(areArchivesRead) && areArchivesRead
  const { role, purseIds } = useSeat()
  const viewer = useMemo(() => ({ dm: role === 'dm', purseIds: role === 'dm' ? [] : purseIds }), [role, purseIds])
  return ready && table && isRead ? { table, viewer } : undefined
}
