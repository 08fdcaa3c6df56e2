/*
 * Settles a whole run of days in one go and returns the new loans, the new rules and a line for
 * each one settled. The purses are shared state: every settlement changes `balances` at once, so
 * the next one finds only what is left. That makes the order of the calls part of the result.
 */
import { must } from '../../../base/refusal.ts'
import type { CampaignTable } from '../../../records/campaign-table.ts'
import type { DowntimeQuoteLine } from '../../../records/finance/downtime-quote.ts'
import { checkFinanceAmount } from '../../../records/finance/finance-fields.ts'
import type { FinanceRule } from '../../../records/finance/finance-rule.ts'
import type { Balances } from '../balances.ts'
import { completedPeriods } from '../completed-periods.ts'
import { rentCollectible } from '../../estates/operating-readiness.ts'
import { settleLoan } from '../settle-loan.ts'
import type { DowntimeStep } from './downtime-step.ts'

/** Recurring agreements and loans. What comes in on these days may pay what falls due on them, and debts go before expenses. */
export const settleAgreements: DowntimeStep = ({ table, finance, days, balances }) => {
  // A rule left out here gets no line, and its carryDays and arrears stay as stored.
  const running = finance.rules.filter((rule) => rule.active && rentCollectible(table, rule))
  // Checked for all rules before the first coin moves, so a refusal leaves the balances untouched.
  for (const rule of running) assertSource(table, rule)
  const incomes = running.filter((rule) => rule.kind === 'income').map((rule) => settleIncome(rule, days, balances))
  const loans = finance.loans
    .filter((loan) => loan.principal + loan.interest > 0)
    .map((loan) => settleLoan(loan, days, balances))
  const expenses = running.filter((rule) => rule.kind === 'expense').map((rule) => settleExpense(rule, days, balances))

  // Settled records go back by id into the stored order, and those that weren't settled, such as
  // loans with nothing owed, return unchanged.
  const rules = new Map([...incomes, ...expenses].map(({ rule }) => [rule.id, rule]))
  const debts = new Map(loans.map(({ loan }) => [loan.id, loan]))
  return {
    loans: finance.loans.map((loan) => debts.get(loan.id) ?? loan),
    rules: finance.rules.map((rule) => rules.get(rule.id) ?? rule),
    lines: [...incomes, ...loans, ...expenses].map(({ line }) => line),
  }
}

function assertSource({ holdings }: CampaignTable, { name, holdingId, purseId }: FinanceRule): void {
  const source = holdingId ? holdings.find((holding) => holding.id === holdingId) : undefined
  must(
    !holdingId || (source?.purseId === purseId && source.quantity > 0),
    `Inventory source for “${name}” is missing or belongs to another account. Update or pause this schedule.`,
  )
}

interface SettledRule {
  rule: FinanceRule
  line: DowntimeQuoteLine
}

/**
 * With 150 copper every 30 days and 25 days carried, 10 more days make 35: one period, 150 paid
 * in, 5 days carried on.
 */
function settleIncome(stored: FinanceRule, days: number, balances: Balances): SettledRule {
  const { id, name, purseId, copper } = stored
  const { periods, carryDays } = completedPeriods(stored, days)
  const amount = checkFinanceAmount(periods * copper)
  balances.add(purseId, amount)
  const line = { id, name, purseId, kind: 'income', periods, interest: 0, due: amount, paid: amount } as const
  return { rule: { ...stored, carryDays }, line: { ...line, unpaid: 0, balance: 0 } }
}

function settleExpense(stored: FinanceRule, days: number, balances: Balances): SettledRule {
  const { id, name, purseId, copper } = stored
  const { periods, carryDays } = completedPeriods(stored, days)
  // Old arrears are claimed together with the new periods. With 100 due and 50 in the purse, 50 is
  // paid and 50 becomes the arrears that the next run adds again.
  const due = checkFinanceAmount(stored.arrears + periods * copper)
  const paid = balances.payUpTo(purseId, due)
  const arrears = due - paid
  const line = { id, name, purseId, kind: 'expense', periods, interest: 0, due, paid } as const
  return { rule: { ...stored, carryDays, arrears }, line: { ...line, unpaid: arrears, balance: arrears } }
}
