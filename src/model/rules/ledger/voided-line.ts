import type { LedgerLine } from '../../records/ledger/ledger-line.ts'

/** Whether a line was reversed; older reversals say so only in their text. */
export function lineAlreadyVoided(lines: readonly LedgerLine[], id: string): boolean {
  return lines.some((line) => line.reversalOf === id || line.summary.includes(`(void:${id})`))
}

export function isVoidLine({ reversalOf, summary }: Pick<LedgerLine, 'reversalOf' | 'summary'>): boolean {
  return reversalOf !== undefined || summary.startsWith('Voided')
}

/** The purchase that can still be undone, if the line is one. */
export function undoablePurchase(lines: readonly LedgerLine[], id: string): LedgerLine | undefined {
  const line = lines.find((candidate) => candidate.id === id)
  const isOpen = line?.purchase && line.copper <= 0 && !isVoidLine(line) && !lineAlreadyVoided(lines, id)
  return isOpen ? line : undefined
}
