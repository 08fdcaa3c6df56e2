import { sameCanonical } from '../../base/canonical-json.ts'
import { must } from '../../base/refusal.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import type { PatchChange } from '../../rules/patch/diff-to-patch.ts'

/** Money, goods and seasons of a market trade belong together: no hand may change its lines alone. */
export function guardTradeLedgerPatch(ledger: readonly LedgerLine[], changes: readonly PatchChange[]): void {
  const written = changes.filter((change) => change.store === 'ledger')
  if (written.length === 0) return
  const trades = new Map(ledger.filter((line) => line.trade).map((line) => [line.id, line]))
  for (const { id, after } of written) {
    const line = after as Partial<LedgerLine> | null
    const voided = line?.reversalOf ?? /\(void:(.+)\)/.exec(line?.summary ?? '')?.[1]
    must(
      voided === undefined || !trades.has(voided),
      'Use the reviewed ledger or market trade reversal action for this linked transaction. Its money, goods and seasonal activity must be corrected together.',
    )
    const recorded = trades.get(id)
    must(
      !recorded || sameCanonical(recorded, after),
      'Recorded trade ledger movements are immutable. Use the reviewed reversal action.',
    )
  }
}
