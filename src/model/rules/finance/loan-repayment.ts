import type { FinanceLoan } from '../../records/finance/finance-loan.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'

export interface LoanRepayment {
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

/** The day on which an agreement's present period is over, if the campaign's days go on. */
export function nextPeriodDay(day: number, { periodDays, carryDays }: { periodDays: number; carryDays: number }) {
  return day + periodDays - carryDays
}

/** The line with which the borrower got the money; nothing where that isn't certain. */
export function loanBorrowerLine(
  { id, purseId }: Pick<FinanceLoan, 'id' | 'purseId'>,
  ledger: readonly LedgerLine[],
): LedgerLine | undefined {
  const [line, another] = ledger.filter(
    (candidate) => candidate.id === `${id}-borrower` && candidate.purseId === purseId && candidate.copper > 0,
  )
  return another ? undefined : line
}
