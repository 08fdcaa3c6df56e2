import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import { isPurchase, unsafeReversal } from './recorded-purchase.ts'
import { isStanding } from './voided-line.ts'

const neverReversed = new Set<LedgerLine['transactionType']>(['transfer', 'loan', 'sale'])
/** How the oldest lines, which don't tell their type, say the same. In a newer one the words may be anybody's note. */
const olderMovements = /^(?:Sold |Gave |Transfer sent|Transfer received|Approved a loan |Bought .* from the market)/

/** Finances and properties book payments as well: nothing but their text tells them. */
const settledDebt = /^(?:Finance|Property arrears):/

/**
 * An adjustment tells only here that goods changed as well, and doesn't say which; or that the coins left with somebody, who
 * comes back with them.
 */
const moreThanCoins =
  /^(?:(?:DM character-sheet|DM-authorized player) adjustment: (?:funds )?inventory$|Left the campaign with )/

/**
 * Why a line can never come back. Money that somebody else got too can't simply do so, nor can what settled a debt; and of
 * goods without a receipt nothing would.
 */
export function reversalFault(line: LedgerLine): string | undefined {
  const { transactionType, summary } = line
  const isOlderMovement = !transactionType && olderMovements.test(summary)
  const settlesDebt = settledDebt.test(summary)
  if (neverReversed.has(transactionType) || line.listingPurchase || isOlderMovement || settlesDebt)
    return unsafeReversal
  if (transactionType === 'purchase' && !isPurchase(line)) return 'This purchase has no complete inventory receipt.'
  const movesMore = transactionType === 'adjustment' && moreThanCoins.test(summary)
  return movesMore || (line.copper === 0 && !isPurchase(line)) ? unsafeReversal : undefined
}

/** Whether the DM is offered to take a line back. What became of its goods and coins since, only the attempt shows. */
export function mayReverse(lines: readonly LedgerLine[], line: LedgerLine): boolean {
  return isStanding(lines, line) && (line.trade !== undefined || reversalFault(line) === undefined)
}
