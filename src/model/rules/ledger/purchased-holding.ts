import { derivedId } from '../../base/derived-id.ts'
import type { Holding } from '../../records/items/holding.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'

/** The lot that a line's purchase brought, for as long as its buyer has it. */
export function purchasedHolding(line: LedgerLine, holdings: readonly Holding[]): Holding | undefined {
  const { id, purseId, transactionType, purchase } = line
  if ((transactionType ?? 'purchase') !== 'purchase' || !(transactionType ?? purchase)) return undefined
  if (purchase && purchase.holding?.purseId !== purseId) return undefined
  const wanted = purchase?.holding?.id ?? derivedId(id, '-item')
  return holdings.find((holding) => holding.id === wanted && holding.purseId === purseId && holding.quantity > 0)
}
