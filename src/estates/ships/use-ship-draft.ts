import { useState } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { shipFingerprint } from '#model/rules/fleet/ship-fingerprint.ts'

/**
 * What a form about a ship plans. It starts afresh when the ship changes or moves: a plan is for the ship that was looked at,
 * which the command names with `before`.
 */
export function useShipDraft<T extends object>(propertyId: string, initial: T) {
  const before = useLedgerValue((table) => shipFingerprint(table, propertyId)) ?? ''
  const [kept, setKept] = useState<{ before: string; changes: Partial<T>; isRecorded: boolean }>()
  const changes = kept?.before === before ? kept.changes : {}
  return {
    before,
    draft: { ...initial, ...changes },
    change: (next: Partial<T>) => setKept({ before, changes: { ...changes, ...next }, isRecorded: false }),
    isDirty: kept?.before === before && !kept.isRecorded,
    release: () => setKept((last) => last && { ...last, isRecorded: true }),
  }
}
