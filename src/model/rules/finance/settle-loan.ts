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
  balances.of(purseId)
  if (lenderId) balances.of(lenderId)
  const { periods, carryDays } = completedPeriods(stored, days)
  let loan: FinanceLoan = { ...stored, carryDays }
  let interest = 0
  let scheduled = 0

  const payWhatIsDue = () => {
    const paid = balances.payUpTo(purseId, loan.due)
    if (lenderId) balances.add(lenderId, paid)
    loan = { ...payDebt(loan, paid), due: loan.due - paid }
  }
  payWhatIsDue()
  for (let period = 0; period < periods; period += 1) {
    const accrued = accruedInterest(loan)
    interest += accrued.copper
    const owed = checkFinanceAmount(loan.principal + loan.interest + accrued.copper)
    const instalment = Math.min(loan.payment, owed - loan.due)
    scheduled += instalment
    loan = {
      ...loan,
      interest: loan.interest + accrued.copper,
      interestRemainder: accrued.remainder,
      due: loan.due + instalment,
    }
    payWhatIsDue()
  }
  const line = {
    id,
    name,
    purseId,
    kind: 'loan',
    periods,
    interest: checkFinanceAmount(interest),
    due: checkFinanceAmount(stored.due + scheduled),
    paid: loan.paid - stored.paid,
    unpaid: loan.due,
    balance: loan.principal + loan.interest,
  } as const
  return { loan, line }
}

/** A payment clears interest first; the rest lowers what was lent. */
export function payDebt(loan: FinanceLoan, copper: number): FinanceLoan {
  const towardInterest = Math.min(loan.interest, copper)
  return {
    ...loan,
    interest: loan.interest - towardInterest,
    principal: loan.principal - (copper - towardInterest),
    paid: checkFinanceAmount(loan.paid + copper),
  }
}

/** One period's interest. Large debts times large rates leave the range of exact numbers, so this counts without one. */
function accruedInterest({ principal, interest, compound, rateBps, interestRemainder }: FinanceLoan) {
  const base = BigInt(principal + (compound ? interest : 0))
  const tenThousandths = base * BigInt(rateBps) + BigInt(interestRemainder)
  return { copper: Number(tenThousandths / 10_000n), remainder: Number(tenThousandths % 10_000n) }
}
