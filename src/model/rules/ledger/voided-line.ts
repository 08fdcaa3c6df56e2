import { remembered } from '../../base/remembered.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'

type ToldLine = Partial<Pick<LedgerLine, 'reversalOf' | 'summary' | 'transactionType'>>

/** Whether a line takes another one back. The oldest say so only in their text, which in a newer one may be anybody's. */
export function isVoidLine({ reversalOf, summary = '', transactionType }: ToldLine): boolean {
  if (reversalOf !== undefined || transactionType === 'void') return true
  return transactionType === undefined && summary.startsWith('Voided')
}

const mark = '(void:'

/** The line that one takes back. The oldest name it only at the end of their text. */
export function voidedLineId(line: ToldLine): string | undefined {
  if (line.reversalOf !== undefined || !isVoidLine(line)) return line.reversalOf
  const { summary = '' } = line
  // A pattern would try every place where the mark stands, up to the end of the text.
  const start = summary.lastIndexOf(mark, summary.length - mark.length - 2)
  return start >= 0 && summary.endsWith(')') ? summary.slice(start + mark.length, -1) : undefined
}

const voidedLineIds = remembered((lines: readonly LedgerLine[]): ReadonlySet<string> => {
  const ids = new Set<string>()
  // A plain loop: over tens of thousands of frozen lines, `flatMap` takes many times as long.
  for (const line of lines) {
    const id = voidedLineId(line)
    if (id !== undefined) ids.add(id)
  }
  return ids
})

/** Whether a line neither takes another one back nor was taken back itself. */
export function isStanding(lines: readonly LedgerLine[], line: LedgerLine): boolean {
  return !isVoidLine(line) && !voidedLineIds(lines).has(line.id)
}

/** What some lines come to: those that one of them took back are left out with it, so that a typing error is no income. */
export function withoutTakenBack(lines: readonly LedgerLine[]): readonly LedgerLine[] {
  const takenBack = voidedLineIds(lines)
  const ids = new Set(lines.flatMap(({ id }) => (takenBack.has(id) ? id : [])))
  return ids.size === 0 ? lines : lines.filter((line) => !ids.has(line.id) && !ids.has(voidedLineId(line) ?? ''))
}

/** The purchase that can still be undone, if the line is one. */
export function undoablePurchase(lines: readonly LedgerLine[], id: string): LedgerLine | undefined {
  const line = lines.find((candidate) => candidate.id === id)
  const isOpen = line?.purchase && line.copper <= 0 && isStanding(lines, line)
  return isOpen ? line : undefined
}
