import { coinsToCopper } from '../../base/money/coins.ts'
import { coinsAfter } from '../../base/money/pay-coins.ts'
import { must, refuse } from '../../base/refusal.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import type { EstateWork } from './estate-work.ts'

interface Payment extends Pick<LedgerLine, 'id' | 'purseId' | 'summary'> {
  copper: number
  /** Where it is spent. */
  shopId?: string
}

/** Pays for something at a property and books it; what costs nothing leaves no line. */
export function payFromAccount(
  { draft, at }: Pick<EstateWork, 'draft' | 'at'>,
  { id, purseId, copper, summary, shopId }: Payment,
): void {
  const purse = draft.purses.find((candidate) => candidate.id === purseId)
  if (!purse) refuse('The paying account no longer exists.')
  const short = 'Insufficient available funds.'
  must(coinsToCopper(purse.coins) >= copper, short)
  if (copper === 0) return
  purse.coins = coinsAfter(purse.coins, -copper, short)
  const transactionType = shopId === undefined ? 'payment' : 'purchase'
  draft.ledger.push({ id, at, purseId, shopId: shopId ?? null, summary, copper: -copper, transactionType })
}
