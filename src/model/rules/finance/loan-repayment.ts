import { findById } from '../../base/index-of-id.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { FinanceLoan } from '../../records/finance/finance-loan.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'

interface LoanRepayment {
  towardInterest: number
  towardPrincipal: number
  remainingDebt: number
  remainingCoins: number
}

/** What a payment would clear, interest first; nothing for more than is owed or held. */
export function splitLoanRepayment(
  copper: number,
  { principal, interest }: Pick<FinanceLoan, 'principal' | 'interest'>,
  coins: number,
): LoanRepayment | undefined {
  const debt = principal + interest
  if (!Number.isSafeInteger(copper) || copper < 1 || copper > debt || copper > coins) return undefined
  const towardInterest = Math.min(interest, copper)
  return {
    towardInterest,
    towardPrincipal: copper - towardInterest,
    remainingDebt: debt - copper,
    remainingCoins: coins - copper,
  }
}

/** How a loan came to its end, on which nothing is owed any more. */
export function loanEnd({ writtenOff = 0 }: Pick<FinanceLoan, 'writtenOff'>): string {
  return writtenOff > 0 ? `Written off: ${formatCopper(writtenOff)}` : 'Paid in full'
}

/** The day on which an agreement's present period is over, if the campaign's days go on. */
export function nextPeriodDay(day: number, { periodDays, carryDays }: { periodDays: number; carryDays: number }) {
  return day + periodDays - carryDays
}

/** The line with which the borrower got the money; nothing where that isn't certain. */
export function loanBorrowerLine(
  { id, purseId, sourceLoanId }: Pick<FinanceLoan, 'id' | 'purseId' | 'sourceLoanId'>,
  { ledger, loans: requests }: Pick<CampaignTable, 'ledger' | 'loans'>,
): LedgerLine | undefined {
  const received = ledger.filter((line) => line.purseId === purseId && line.copper > 0)
  const request = findById(requests, sourceLoanId ?? '')
  if (!request) return onlyOne(received.filter((line) => line.id === `${id}-borrower`))
  // What granted a request doesn't name it: only its amount tells.
  const isLike = ({ copper }: { copper: number }) => copper === request.copper
  const granted = requests.filter((other) => other.purseId === purseId && other.status === 'approved' && isLike(other))
  const lines = received.filter(
    (line) => line.transactionType === 'loan' && !line.id.endsWith('-borrower') && isLike(line),
  )
  return granted.length === 1 ? onlyOne(lines) : undefined
}

function onlyOne<T>(found: readonly T[]): T | undefined {
  return found.length === 1 ? found[0] : undefined
}
