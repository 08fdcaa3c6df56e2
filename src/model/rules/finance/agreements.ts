import type { DowntimeQuote, DowntimeQuoteLine } from '../../records/finance/downtime-quote.ts'
import { checkFinanceAmount } from '../../records/finance/finance-fields.ts'
import type { FinanceLoan } from '../../records/finance/finance-loan.ts'
import type { FinanceRule } from '../../records/finance/finance-rule.ts'
import type { FinanceState } from '../../records/finance/finance-state.ts'
import { type ScheduleGrounds, schedulePause } from '../estates/operating-readiness.ts'
import type { Balances } from './balances.ts'
import { endsPeriod, passLoanDay, payInstalments } from './settle-loan.ts'

/** An agreement under change, with what the DM reads of it. */
interface Running<Agreement> {
  agreement: Agreement
  line: DowntimeQuoteLine
}

/**
 * Loans and recurring agreements while days pass, one day after the other: a month at once comes to the same as its
 * weeks. What comes in on a day may pay what falls due on it, and debts go before expenses.
 */
export class Agreements {
  /** As the days so far leave them. */
  readonly rules: FinanceRule[]
  readonly #stored: FinanceState
  readonly #balances: Balances
  readonly #loans: readonly Running<FinanceLoan>[]
  readonly #schedules: readonly Running<FinanceRule>[]
  /** Those that go on; not known after a change at a property. */
  #goingOn: readonly Running<FinanceRule>[] | undefined
  #unpaid = ''
  readonly #told = new Set<DowntimeQuoteLine>()

  constructor(stored: FinanceState, balances: Balances) {
    this.#stored = stored
    this.#balances = balances
    this.rules = stored.rules.map((rule) => ({ ...rule }))
    this.#schedules = this.rules
      .filter(({ active }) => active)
      .map((agreement) => ({ agreement, line: lineOf(agreement, agreement.kind, agreement.arrears) }))
    this.#loans = stored.loans
      .filter(({ principal, interest }) => principal + interest > 0)
      .map((loan) => ({ agreement: { ...loan }, line: lineOf(loan, 'loan', loan.due) }))
    const lenders = this.#loans.flatMap(({ agreement: { lenderId } }) => lenderId || [])
    // Whoever is missing is told of before anything falls due.
    for (const id of [...this.#schedules, ...this.#loans].map(({ line }) => line.purseId).concat(lenders))
      balances.of(id)
  }

  /** Somebody was hired or a house repaired: tenants may pay again, or not any more. */
  lookAgain(): void {
    this.#goingOn = undefined
  }

  passDay(grounds: ScheduleGrounds): void {
    // First what is owed from before: what somebody can pay stops no rent.
    this.#payInstalments()
    this.#payExpenses()
    this.#noticeDebts()
    this.#goingOn ??= this.#schedules.filter(({ agreement, line }) => {
      const held = schedulePause(agreement, this.rules, grounds)
      if (held) Object.assign(line, { held })
      else delete line.held
      return !held
    })
    for (const { agreement, line } of this.#goingOn) this.#passScheduleDay(agreement, line)
    for (const { agreement, line } of this.#loans) passLoanDay(agreement, line, this.#balances)
    // Whoever was just paid back may owe it to the next.
    this.#payInstalments()
    this.#payExpenses()
  }

  #payInstalments(): void {
    for (const { agreement, line } of this.#loans) payInstalments(agreement, line, this.#balances)
  }

  #passScheduleDay(rule: FinanceRule, line: DowntimeQuoteLine): void {
    this.#told.add(line)
    if (!endsPeriod(rule)) return
    const { kind, copper, purseId, arrears } = rule
    line.periods += 1
    line.due += copper
    if (kind === 'expense') {
      rule.arrears = checkFinanceAmount(arrears + copper)
      return
    }
    this.#balances.add(purseId, copper)
    line.paid += copper
    // The next one comes only where this one paid what was owed.
    if (rule.estateOperation) this.lookAgain()
  }

  #payExpenses(): void {
    for (const { agreement: rule, line } of this.#schedules) {
      if (rule.arrears === 0) continue
      this.#told.add(line)
      const paid = this.#balances.payUpTo(rule.purseId, rule.arrears)
      rule.arrears -= paid
      line.paid += paid
    }
  }

  /** No tenant pays where others aren't paid. */
  #noticeDebts(): void {
    let unpaid = ''
    for (const { id, estateOperation, arrears } of this.rules) if (estateOperation && arrears > 0) unpaid += ` ${id}`
    if (unpaid !== this.#unpaid) this.lookAgain()
    this.#unpaid = unpaid
  }

  outcome(): Pick<DowntimeQuote, 'loans' | 'rules' | 'lines'> {
    const debts = new Map(this.#loans.map(({ agreement }) => [agreement.id, agreement]))
    const schedules = this.#schedules.filter(({ line }) => line.held || this.#told.has(line))
    const lines = [
      ...schedules.filter(({ line }) => line.kind === 'income').map(({ line }) => line),
      ...this.#loans.map(({ agreement: { due, principal, interest }, line }) => ({
        ...line,
        unpaid: due,
        balance: principal + interest,
      })),
      ...schedules
        .filter(({ line }) => line.kind === 'expense')
        .map(({ agreement: { arrears }, line }) => ({ ...line, unpaid: arrears, balance: arrears })),
    ]
    for (const { interest, due, paid } of lines) for (const amount of [interest, due, paid]) checkFinanceAmount(amount)
    return { loans: this.#stored.loans.map((loan) => debts.get(loan.id) ?? loan), rules: this.rules, lines }
  }
}

function lineOf(
  { id, name, purseId }: Pick<DowntimeQuoteLine, 'id' | 'name' | 'purseId'>,
  kind: DowntimeQuoteLine['kind'],
  due: number,
): DowntimeQuoteLine {
  return { id, name, purseId, kind, periods: 0, interest: 0, due, paid: 0, unpaid: 0, balance: 0 }
}
