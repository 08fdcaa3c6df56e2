import type { LedgerLine } from '../../records/ledger/ledger-line.ts'

type ToldLine = Pick<LedgerLine, 'reversalOf' | 'summary' | 'transactionType'>

/** Whether a line takes another one back. The oldest say so only in their text, which in a newer one may be anybody's. */
export function isVoidLine({ reversalOf, summary, transactionType }: ToldLine): boolean {
  if (reversalOf !== undefined || transactionType === 'void') return true
  return transactionType === undefined && summary.startsWith('Voided')
}

export function lineAlreadyVoided(lines: readonly LedgerLine[], id: string): boolean {
  return lines.some((line) => line.reversalOf === id || (isVoidLine(line) && line.summary.includes(`(void:${id})`)))
}

/** The purchase that can still be undone, if the line is one. */
export function undoablePurchase(lines: readonly LedgerLine[], id: string): LedgerLine | undefined {
  const line = lines.find((candidate) => candidate.id === id)
  const isOpen = line?.purchase && line.copper <= 0 && !isVoidLine(line) && !lineAlreadyVoided(lines, id)
  return isOpen ? line : undefined
}
