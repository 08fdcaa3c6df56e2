import { useMemo } from 'react'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import {
  type PropertyRecord,
  propertyRecords,
  recordsByProperty,
  sessionPropertyRecords,
} from '#model/rules/estates/property-records.ts'
import { useLedgerValue } from '../use-ledger.ts'
import { useUnreadArchives } from './use-archives.ts'

interface PropertyHistory {
  /** Of each property, by its id. */
  records: ReadonlyMap<string, readonly PropertyRecord[]>
  /** How many ended sessions don't read. */
  unreadable: number
}

/** What the ledger and all ended sessions tell of properties; it grows while those are read. */
export function usePropertyRecords(): PropertyHistory {
  const ledger = useLedgerValue((table) => table.ledger)
  const reports = useLedgerValue(({ journal }) => journal.reports)
  const rules = useLedgerValue(({ journal }) => parseFinance(journal.finance).rules)
  const unread = useUnreadArchives('properties', sessionPropertyRecords)
  const present = useMemo(() => propertyRecords(ledger ?? [], rules ?? []), [ledger, rules])
  return useMemo(() => {
    const archived = (reports ?? []).map(sessionPropertyRecords.known)
    const told = archived.flatMap((known) => (typeof known === 'object' ? known : []))
    return {
      records: recordsByProperty([...present, ...told], rules ?? []),
      unreadable: archived.filter((known) => known === 'unreadable').length,
    }
    // oxlint-disable-next-line react/exhaustive-deps -- what is remembered of a report comes with the count
  }, [present, reports, rules, unread])
}
