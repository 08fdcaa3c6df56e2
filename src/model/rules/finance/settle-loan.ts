import { maxCopper } from '../../base/money/coins.ts'
import { checkFinanceAmount } from '../../records/finance/finance-fields.ts'
import type { DowntimeQuoteLine } from '../../records/finance/downtime-quote.ts'
import type { FinanceLoan } from '../../records/finance/finance-loan.ts'
import type { Balances } from './balances.ts'

/** A period that gets another length goes on with the days that it has run, as far as they fit. */
export function carriedOver({ carryDays }: { carryDays: number }, { periodDays }: { periodDays: number }) {
  return { carryDays: Math.min(carryDays, periodDays - 1) }
}

/** Counts a day towards an agreement's period, and tells whether it ends it. */
export function endsPeriod(agreement: { periodDays: number; carryDays: number }): boolean {
  agreement.carryDays = (agreement.carryDays + 1) % agreement.periodDays
  return agreement.carryDays === 0
}

/** Lets a loan run for a day: at the end of its period interest accrues, an instalment falls due, and is paid if it can be. */
export function passLoanDay(loan: FinanceLoan, line: DowntimeQuoteLine, balances: Balances): void {
  if (!endsPeriod(loan)) return
  line.periods += 1
  if (loan.principal + loan.interest > 0) {
    // What is paid back of the largest debt grows anew: over a year, more than can be counted.
    line.interest = Math.min(maxCopper, line.interest + accrueInterest(loan))
    const instalment = Math.min(loan.payment, checkFinanceAmount(loan.principal + loan.interest) - loan.due)
    loan.due += instalment
    line.due = Math.min(maxCopper, line.due + instalment)
  }
  payInstalments(loan, line, balances)
}

/** The borrower pays what is due, as far as its coins reach. */
export function payInstalments(loan: FinanceLoan, line: DowntimeQuoteLine, balances: Balances): void {
  if (loan.due === 0) return
  const payment = balances.payUpTo(loan.purseId, loan.due)
  if (payment === 0) return
  if (loan.lenderId) balances.add(loan.lenderId, payment)
  takePayment(loan, payment)
  checkFinanceAmount(loan.paid)
  loan.due -= payment
  line.paid += payment
}

/** A payment clears interest first; the rest lowers what was lent. */
export function payDebt(loan: FinanceLoan, copper: number): FinanceLoan {
  const paid = { ...loan }
  takePayment(paid, copper)
  checkFinanceAmount(paid.paid)
  return paid
}

function takePayment(loan: FinanceLoan, copper: number): void {
  const towardInterest = Math.min(loan.interest, copper)
  loan.interest -= towardInterest
  loan.principal -= copper - towardInterest
  loan.paid += copper
}

/** Adds one period's interest and tells how much it is; what is left below a copper waits for the next period. */
function accrueInterest(loan: FinanceLoan): number {
  const base = loan.principal + (loan.compound ? loan.interest : 0)
  const tenThousandths = base * loan.rateBps + loan.interestRemainder
  let copper: number
  if (Number.isSafeInteger(tenThousandths)) {
    loan.interestRemainder = tenThousandths % 10_000
    copper = (tenThousandths - loan.interestRemainder) / 10_000
  } else {
    const exact = BigInt(base) * BigInt(loan.rateBps) + BigInt(loan.interestRemainder)
    loan.interestRemainder = Number(exact % 10_000n)
    copper = Number(exact / 10_000n)
  }
  // A tenth a day makes more of a small loan within a year than can be counted: it must not end the days for everybody.
  const counted = Math.min(copper, maxCopper - loan.principal - loan.interest)
  loan.interest += counted
  return counted
}
