/*
 * Takes a price out of a purse in the draft and adds the matching ledger line to the same draft.
 * The coins are worked out first, so a refusal there leaves neither a changed purse nor a line.
 */
import { coinsAfter } from '../../base/money/pay-coins.ts'
import { refuse } from '../../base/refusal.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import { hiddenShopMark } from '../party/hidden-shop-mark.ts'
import type { EstateWork } from './estate-work.ts'
import { remedied } from './remedies.ts'

interface Payment extends Pick<LedgerLine, 'id' | 'purseId' | 'summary' | 'owedFor'> {
  copper: number
  /** Where it is spent. */
  shopId?: string
}

/** Pays for something at a property and books it. What costs nothing leaves no line. */
export function payFromAccount(
  { table, draft, at }: Pick<EstateWork, 'table' | 'draft' | 'at'>,
  { id, purseId, copper, summary, shopId, owedFor }: Payment,
): LedgerLine | undefined {
  const purse = draft.purses.find((candidate) => candidate.id === purseId)
  if (!purse) refuse('The paying account no longer exists.')
  // The purse is checked before this, so a payment of nothing is still refused when its account is
  // gone.
  if (copper === 0) return undefined
  purse.coins = coinsAfter(purse.coins, -copper, remedied('Insufficient available funds.'))
  const transactionType = shopId === undefined ? 'payment' : 'purchase'
  // The line holds the change to the purse: a price of 250 is booked as -250.
  const paid = { id, at, purseId, shopId: shopId ?? null, summary, copper: -copper, ...(owedFor && { owedFor }) }
  const line: LedgerLine = { ...paid, transactionType, ...hiddenShopMark(table, paid) }
  draft.ledger.push(line)
  return line
}
