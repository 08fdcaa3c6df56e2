import { checkFinanceAmount } from '../../records/finance/finance-fields.ts'
import type { DowntimeQuoteLine } from '../../records/finance/downtime-quote.ts'
import type { FinanceLoan } from '../../records/finance/finance-loan.ts'
import type { Balances } from './balances.ts'
import { completedPeriods } from './completed-periods.ts'

interface SettledLoan {
  loan: FinanceLoan
  line: DowntimeQuoteLine
}

/** Lets a loan run for some days: interest accrues, instalments fall due, and the borrower pays what it can. */
export function settleLoan(stored: FinanceLoan, days: number, balances: Balances): SettledLoan {
  const { id, name, purseId, lenderId } = stored
  const funds = balances.of(purseId)
  if (lenderId) balances.of(lenderId)
  const { periods, carryDays } = completedPeriods(stored, days)
  // A thousand daily loans over ten years are millions of periods: they change one copy, not one each.
  const loan: FinanceLoan = { ...stored, carryDays }
  let [interest, scheduled, paid] = [0, 0, 0]

  const payWhatIsDue = () => {
    const payment = Math.min(loan.due, funds - paid)
    if (payment === 0) return
    takePayment(loan, payment)
    loan.due -= payment
    paid += payment
  }
  payWhatIsDue()
  for (let period = 0; period < periods && loan.principal + loan.interest > 0; period += 1) {
    const accrued = accrueInterest(loan)
    const instalment = Math.min(loan.payment, checkFinanceAmount(loan.principal + loan.interest) - loan.due)
    loan.due += instalment
    interest += accrued
    scheduled += instalment
    payWhatIsDue()
  }
  checkFinanceAmount(loan.paid)
  balances.add(purseId, -paid)
  if (lenderId) balances.add(lenderId, paid)
  const line = {
    id,
    name,
    purseId,
    kind: 'loan',
    periods,
    interest: checkFinanceAmount(interest),
    due: checkFinanceAmount(stored.due + scheduled),
    paid,
    unpaid: loan.due,
    balance: loan.principal + loan.interest,
  } as const
  return { loan, line }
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
  loan.interest += copper
  return copper
}
