import { useLedgerValue } from '#ledger/use-ledger.ts'
import { shipFingerprint } from '#model/rules/fleet/ship-fingerprint.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'

/** What a form about a ship plans. The command names the ship as it was looked at, with `before`. */
export function useShipDraft<T extends object>(form: string, propertyId: string, initial: T) {
  const before = useLedgerValue((table) => shipFingerprint(table, propertyId)) ?? ''
  const plan = useDraft({ form: `${form}/${propertyId}`, subject: 'property operation', stored: initial })
  return { ...plan, before }
}
