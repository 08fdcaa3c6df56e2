/*
 * Makes random commands about loans, recurring rules, property plans, sessions and downtime. Each
 * maker reads the table it is given and names something that is there, mostly with the id 'none'
 * or an undefined one where nothing fits. Some makers feed others: repayments need a loan, and
 * applying or cancelling downtime needs a pending receipt.
 */
import { seenHash } from '../../base/as-seen.ts'
import { inIdOrder } from '../../checks/in-id-order.ts'
import { hourTerms } from '../../rules/finance/day-terms.ts'
import type { CommandMaker } from './command-maker.ts'

/** What happens between the evenings, and the evenings themselves. */
export const randomFinanceCommands = [
  ({ purses }, chance) => {
    // Borrower and lender are drawn separately, so one purse can turn out to be both. The rate
    // runs from 0 to 899 and the period from 1 to 30 days.
    const terms = {
      name: 'A debt',
      purseId: chance.pick(purses)?.id,
      lenderId: chance.below(2) ? chance.pick(purses)?.id : '',
      rateBps: chance.below(900),
      periodDays: 1 + chance.below(30),
      compound: chance.below(2) === 0,
      payment: chance.below(200),
    }
    return { kind: 'finance-loan', terms, principal: 1 + chance.below(3000) }
  },
  ({ journal }, chance) => {
    // Either kind of repayment can meet any loan, whoever lent the money. The amount already paid
    // is sent along as the loan shows it.
    const kind = chance.below(2) ? 'finance-repay' : 'bank-repay'
    const { id: loanId = 'none', paid } = chance.pick(journal.finance?.loans ?? []) ?? {}
    return { kind, loanId, copper: 1 + chance.below(500), paid }
  },
  ({ journal }, chance) => {
    // All fields of the loan but its id go back as its terms, and only the rate is drawn anew.
    const { id: loanId, ...terms } = { ...chance.pick(journal.finance?.loans ?? []) }
    return { kind: 'finance-terms', loanId, terms: { ...terms, rateBps: chance.below(900) } }
  },
  ({ purses }, chance) => ({
    kind: 'finance-rule',
    rule: {
      id: `rule-${chance.below(4)}`,
      name: 'Upkeep',
      purseId: chance.pick(purses)?.id,
      kind: chance.pick(['income', 'expense'] as const),
      copper: 1 + chance.below(90),
      periodDays: 7,
      active: chance.below(3) > 0,
    },
  }),
  ({ journal }, chance) => ({
    kind: 'finance-rule-delete',
    ruleId: (chance.below(4) === 0 && chance.pick(journal.finance?.rules ?? [])?.id) || 'none',
  }),
  ({ journal }, chance) => {
    // Only rules that are behind are drawn, as the others have no arrears to pay.
    const owed = (journal.finance?.rules ?? []).filter(({ arrears }) => arrears > 0)
    return { kind: 'finance-arrears', ruleId: chance.pick(owed)?.id ?? 'none', copper: 1 + chance.below(60) }
  },
  ({ journal }, chance) => {
    // Rules and loans share one draw, so whichever are more numerous are written off more often.
    const { rules = [], loans = [] } = journal.finance ?? {}
    return { kind: 'finance-write-off', agreementId: chance.pick([...rules, ...loans])?.id ?? 'none' }
  },
  ({ holdings }, chance) => ({
    kind: 'property-plan',
    holdingId: chance.pick(holdings.filter(({ kind }) => kind === 'property'))?.id,
    income: chance.below(90),
    upkeep: chance.below(90),
    periodDays: 7,
    active: chance.below(3) > 0,
  }),
  // Each evening leaves a copy of the whole campaign behind, so there are few.
  (_, chance) =>
    chance.below(8)
      ? { kind: 'downtime-preference', days: chance.below(9) }
      : { kind: 'session', name: 'An evening', end: chance.below(3) === 0 },
  ({ journal }, chance) => {
    // The first open journey leads and the rest go along as a list. Journeys with any other status
    // are left out.
    const [journeyId, ...journeyIds] = (journal.world?.journeys ?? [])
      .filter(({ status }) => status === 'proposed' || status === 'planned' || status === 'active')
      .map(({ id }) => id)
    // One time in three the plan says nothing of travel, even with journeys open. The days below
    // still stay between 1 and 5 then, for they depend on the journey and not on this draw;
    // without a journey they reach 40.
    const travel = chance.below(3) ? { journeyId, journeyIds } : {}
    const advanceSeason = chance.below(2) === 0
    return {
      kind: 'downtime-plan',
      name: 'Some days',
      days: 1 + chance.below(journeyId ? 5 : 40),
      advanceSeason,
      ...travel,
    }
  },
  ({ journal }, chance) => {
    // The latest pending receipt is taken. Three times in four it is applied, otherwise cancelled.
    const downtimeId = journal.finance?.downtime.findLast((receipt) => receipt.status === 'pending')?.id ?? 'none'
    return chance.below(4)
      ? { kind: 'downtime-apply', downtimeId, endSession: false }
      : { kind: 'downtime-cancel', downtimeId }
  },
  (table, chance) => {
    // The hours are drawn once, because the hash must be taken over the same number of hours that
    // the command asks for.
    const hours = 1 + chance.below(24)
    return {
      kind: 'session-time',
      before: seenHash(hourTerms(inIdOrder(table), hours, true)),
      hours,
      rest: chance.pick(['none', 'short', 'long'] as const),
      purseIds: chance.below(2) ? [chance.pick(table.purses)?.id] : [],
      allowDowntime: true,
      note: '',
    }
  },
] as const satisfies readonly CommandMaker[]
