/*
 * Defines the commands that change recurring income and expenses, pay or write off what is owed,
 * and give a property its pair of schedules. They edit the campaign's finance state, where a
 * schedule keeps its carried days and arrears through edits. Coins move only when arrears are
 * paid, through the shared finance posting; the other commands change agreements and write an
 * event. Schedules that belong to a property's tenancy or staff contract can't be edited or
 * deleted here, though their arrears can be paid or written off.
 */
import { derivedId } from '../../base/derived-id.ts'
import { findById } from '../../base/index-of-id.ts'
import { mergeUnlessClashing } from '../../base/merge-changes.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { cutText } from '../../base/text.ts'
import { copper, id, periodDays as periodLength } from '../../records/fields.ts'
import {
  type FinanceRule,
  type FinanceRuleTerms,
  financeRuleTermsSchema,
  ruleTermsOf,
} from '../../records/finance/finance-rule.ts'
import type { FinanceState } from '../../records/finance/finance-state.ts'
import type { Holding } from '../../records/items/holding.ts'
import { carriedOver } from '../../rules/finance/settle-loan.ts'
import { settled } from '../../rules/ledger/daily-summary.ts'
import { defineCommand } from '../define-command.ts'
import { samePayment } from '../terms.ts'
import { tellOwners, writeNews } from '../write-news.ts'
import { postFinanceMovement } from './post-finance-movement.ts'
import { financeForEdit } from '../finance-for-edit.ts'

/** Keeps a schedule as it now is; the days and debts it has run up stay with it. */
function putRule({ rules }: FinanceState, stored: FinanceRule | undefined, terms: FinanceRuleTerms): void {
  // What is carried over is assigned last, so it wins over the new terms. The stored object is
  // changed in place and keeps its position in the list.
  if (stored) Object.assign(stored, terms, carriedOver(stored, terms))
  else rules.push({ ...terms, carryDays: 0, arrears: 0 })
}

const followsContract =
  'Reviewed property schedules follow their tenancy or staff contract. Edit that contract in Property Management, or use Settle arrears for an outstanding expense.'

/** An income or expense that repeats. */
export const financeRule = defineCommand({
  kind: 'finance-rule',
  batchable: true,
  schema: z.object({
    rule: financeRuleTermsSchema,
    /** The schedule that was edited: what somebody else has changed since stays. */
    before: financeRuleTermsSchema.optional(),
  }),
  describe: () => 'Change a recurring income or expense',
  run(context, { rule: sent, before }) {
    const finance = financeForEdit(context)
    const stored = finance.rules.find(({ id: ruleId }) => ruleId === sent.id)
    // With both a stored schedule and the version that the editor started from, the two sets of
    // changes are merged: if one person renames it while another changes its amount, both stay. A
    // clash is refused. Without `before`, or for a new schedule, what was sent is taken whole.
    const rule =
      (stored && before ? mergeUnlessClashing(before, sent, ruleTermsOf(stored)) : sent) ??
      refuse('This schedule changed elsewhere. Review it again; nothing was saved.')
    const { purseId, holdingId, name } = rule
    context.ownPurse(purseId)
    // Ownership is only checked for an active schedule that names a holding. One whose holding was
    // sold can thus still be switched off.
    must(
      !holdingId ||
        !rule.active ||
        context.before.holdings.some((holding) => holding.id === holdingId && holding.purseId === purseId),
      'Choose inventory owned by this campaign account.',
    )
    // Checked on both sides, so a contract's schedule can't be edited here and an ordinary one
    // can't be turned into a contract's.
    must(!stored?.estateOperation && !rule.estateOperation, followsContract)
    if (stored) {
      // Carried days and arrears stay with the schedule, so another account would take over debts
      // that it never ran up.
      must(stored.purseId === purseId, 'Keep the original account; create a new schedule to use another account.')
      must(stored.kind === rule.kind, 'Create a new schedule to change between income and expense.')
    }
    putRule(finance, stored, rule)
    context.writeEvent({ summary: `Finance schedule updated: ${name}`, purseId })
  },
})

/** It was a mistake, or is over for good. What it brought and cost stays in the ledger. */
export const financeRuleDelete = defineCommand({
  kind: 'finance-rule-delete',
  batchable: true,
  schema: z.object({ ruleId: id }),
  describe: () => 'Delete a recurring income or expense',
  run(context, { ruleId }) {
    const finance = financeForEdit(context)
    const rule = findById(context.before.journal.finance?.rules ?? [], ruleId)
    if (!rule) return refuse('This schedule no longer exists.')
    must(!rule.estateOperation, followsContract)
    // Arrears are stored on the schedule itself and would vanish with it.
    must(rule.arrears === 0, 'Pay what is owed, or write it off, before deleting this schedule.')
    finance.rules = finance.rules.filter((other) => other.id !== ruleId)
    context.writeEvent({ summary: `Finance schedule deleted: ${rule.name}`, purseId: rule.purseId })
  },
})

/** What fell due and couldn't be paid is paid by hand, from the account that owes it. */
export const financeArrears = defineCommand({
  kind: 'finance-arrears',
  batchable: true,
  schema: z.object({ ruleId: id, copper: copper.min(1) }),
  describe: ({ copper: amount }) => `Pay ${formatCopper(amount)} of what is owed`,
  // Rebuilds the ledger line that `run` would write, so that an equal payment can be recognised.
  // Its summary, sign and `owedFor` must stay in step with the posting below.
  alike(table, { id: commandId, ruleId, copper: amount }) {
    const rule = findById(table.journal.finance?.rules ?? [], ruleId)
    const summary = `${settled}${rule && arrearsText(rule)}`
    return (
      rule && samePayment(table, { id: commandId, purseId: rule.purseId, copper: -amount, summary, owedFor: ruleId })
    )
  },
  run(context, { id: commandId, ruleId, copper: amount }) {
    // Taken from the editable finance state, because the arrears are lowered on this very object.
    const rule = financeForEdit(context).rules.find((candidate) => candidate.id === ruleId)
    // One refusal covers a deleted schedule and a sum that is too large, as when somebody else has
    // paid part of it meanwhile.
    must(rule && amount <= rule.arrears, 'That is more than is still owed.')
    const { name, purseId } = rule
    const line = { owedFor: ruleId }
    // With arrears of 120, paying 50 writes a line of −50 and leaves 70. In a preview that lacks
    // the purse, the posting does nothing, yet the arrears still go down.
    postFinanceMovement(context, { id: commandId, purseId, copper: -amount, text: arrearsText(rule), line })
    rule.arrears -= amount
    tellOwners(context, purseId, `${formatCopper(amount)} paid that was owed: ${name}`)
  },
})

/**
 * Shared by `alike` and `run`, since the comparison relies on the same wording.
 */
const arrearsText = ({ name }: Pick<FinanceRule, 'name'>) => `${name}: arrears`

/** The DM lets go what somebody still owes, on a loan or a schedule: nobody has to pay it any more. */
export const financeWriteOff = defineCommand({
  kind: 'finance-write-off',
  batchable: true,
  schema: z.object({ agreementId: id }),
  describe: () => 'Write off what is still owed',
  run(context, { agreementId }) {
    const { loans, rules } = financeForEdit(context)
    const isMeant = (agreement: { id: string }) => agreement.id === agreementId
    const [loan, rule] = [loans.find(isMeant), rules.find(isMeant)]
    // A loan counts principal and interest, so 2000 and 150 make 2150 owed; a schedule counts its
    // arrears. The id is sought among both, and a loan goes first.
    const owed = loan ? loan.principal + loan.interest : (rule?.arrears ?? 0)
    const { name, purseId } = loan ?? rule ?? refuse('This agreement no longer exists.')
    must(owed > 0, 'Nothing is owed any more.')
    // The amount due and the interest remainder are cleared too, so nothing of the old debt is
    // left to collect. The sum let go is kept in `writtenOff`.
    if (loan) Object.assign(loan, { principal: 0, interest: 0, due: 0, interestRemainder: 0, writtenOff: owed })
    if (rule) rule.arrears = 0
    const text = `Written off: ${formatCopper(owed)}, ${name}`
    context.writeEvent({ summary: text, purseId })
    // The lender hears of it as well as the borrower. A schedule has no lender, and a loan's may
    // be empty; both are skipped.
    for (const id of [purseId, loan?.lenderId]) if (id) writeNews(context, id, { money: true, text })
  },
})

/** What a property brings in and costs, as two schedules. */
export const propertyPlan = defineCommand({
  kind: 'property-plan',
  batchable: true,
  schema: z.object({
    holdingId: id,
    income: copper,
    upkeep: copper,
    periodDays: periodLength,
    active: z.boolean(),
  }),
  describe: () => 'Change a property’s income and upkeep',
  run(context, { id: commandId, holdingId, income, upkeep, periodDays, active }) {
    const finance = financeForEdit(context)
    const holding = context.shownHolding(holdingId)
    must(holding?.kind === 'property' && holding.quantity > 0, 'Choose an owned campaign property.')
    context.ownPurse(holding.purseId)
    // Found by holding alone, whoever's account they are on, so that a former owner's schedules
    // are noticed in `planOf`.
    const own = finance.rules.filter((rule) => rule.holdingId === holdingId)
    must(
      own.every((rule) => !rule.estateOperation),
      'This property has reviewed tenancy or staff contracts. Edit their terms in its Rent & operating finances or Staff & managers sections; generic property plans remain available for other holdings.',
    )
    for (const [kind, amount] of [
      ['income', income],
      ['expense', upkeep],
    ] as const) {
      const stored = planOf(own, kind, holding)
      // An amount of zero creates no schedule, but an existing one still goes on to be switched
      // off.
      if (!stored && amount === 0) continue
      // Setting an upkeep of 50 to 0 keeps the 50 on the schedule and makes it inactive. New ids
      // end in the kind, so that one command can create both schedules.
      putRule(finance, stored, {
        id: stored?.id ?? derivedId(commandId, `-${kind}`),
        propertyManaged: true,
        name: `${cutText(holding.name, 80)}: ${kind === 'income' ? 'revenue' : 'upkeep'}`,
        purseId: holding.purseId,
        kind,
        copper: amount || (stored?.copper ?? 1),
        periodDays,
        holdingId,
        active: active && amount > 0,
      })
    }
    context.writeEvent({ summary: `Property plan updated: ${holding.name}`, purseId: holding.purseId })
  },
})

function planOf(own: readonly FinanceRule[], kind: FinanceRule['kind'], { purseId }: Holding): FinanceRule | undefined {
  // Taking two at most is enough to tell whether there is a single schedule to update; with more,
  // it would be unclear which one the plan means.
  const [stored, another] = own.filter((rule) => rule.kind === kind)
  must(
    !another,
    'This property has multiple schedules of the same type. Review them in Recurring financial agreements before using a property plan.',
  )
  // Updating a former owner's schedule would move its carried days and arrears to the new owner.
  must(
    !stored || stored.purseId === purseId,
    "Settle the former owner's property agreements before transferring this plan.",
  )
  return stored
}
