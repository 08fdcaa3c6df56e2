import { canonicalJson } from '#model/base/canonical-json.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'

/** The command that takes a recorded movement back, as long as it is still what the user saw. */
export function reversal(line: LedgerLine, reason: string) {
  const target = { kind: 'ledger', id: line.id } as const
  return { kind: 'ledger-void', target, before: canonicalJson(line), reason } as const
}
