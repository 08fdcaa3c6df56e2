/*
 * Records loans, changes their terms and takes repayments, keeping coins, debts and news in step.
 * A new loan posts its movements first and is then added to the finance state, unless it takes
 * over an approved request, whose coins aren't moved again. DM and borrower repay through
 * different commands that share one schema, one staleness check and one routine. Movements between
 * two purses come in pairs, with ids derived so that both lines stay distinct.
 */
import { derivedId } from '../../base/derived-id.ts'
import { findById } from '../../base/index-of-id.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import { mergeUnlessClashing } from '../../base/merge-changes.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { copper, id } from '../../records/fields.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { debtFromLoanRequest, loanTermsOf, loanTermsSchema } from '../../records/finance/finance-loan.ts'
import { emptyFinance } from '../../records/finance/finance-state.ts'
import { hasPendingDowntime } from '../../rules/finance/pending-downtime.ts'
import { hiddenName, publicName } from '../../rules/party/public-name.ts'
import { carriedOver, payDebt } from '../../rules/finance/settle-loan.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'
import { financeForEdit } from '../finance-for-edit.ts'
import { latestOf, type Terms } from '../terms.ts'
import { tellOwners, writeNews } from '../write-news.ts'
import { postFinanceMovement } from './post-finance-movement.ts'

/** Money lent within the campaign or from outside, and kept track of from now on. */
export const financeLoan = defineCommand({
  kind: 'finance-loan',
  batchable: true,
  schema: z.object({ terms: loanTermsSchema, principal: copper.min(1), sourceLoanId: id.optional() }),
  // Finds a ledger line that looks like this loan entered before: same borrower, same amount, and
  // a text such as "Boat: loan received". The line this very command would write is left out, or
  // the loan would count as its own double.
  alike: ({ ledger }, { id: loanId, terms: { purseId, name }, principal }) =>
    latestOf(
      ledger,
      (line) =>
        line.purseId === purseId &&
        line.copper === principal &&
        line.summary.includes(`${name}: loan`) &&
        line.id !== derivedId(loanId, '-borrower'),
    ),
  describe: () => 'Record a loan',
  run(context, { id: loanId, terms, principal, sourceLoanId }) {
    const finance = financeForEdit(context)
    const { purseId, lenderId, name } = terms
    context.ownPurse(purseId)
    must(purseId !== lenderId, 'Borrower and lender must be different accounts.')
    if (lenderId) context.ownPurse(lenderId)

    // Taking over an approved request only starts tracking it, so this branch posts no movement
    // and sends no news. Borrower and amount must match the request, and each request can be
    // tracked once.
    if (sourceLoanId !== undefined) {
      const request = findById(context.before.loans, sourceLoanId)
      must(
        request?.status === 'approved' && request.purseId === purseId && request.copper === principal && !lenderId,
        'Choose an approved legacy loan with the original borrower and amount, and an external lender.',
      )
      must(
        finance.loans.every((loan) => loan.sourceLoanId !== sourceLoanId),
        'This loan is already tracked.',
      )
    } else {
      const transfer = lenderId !== ''
      const line = (suffix: string) => derivedId(loanId, suffix)
      // The lender is charged before the borrower is credited. Without a lender in the campaign,
      // only the borrower's line is written.
      if (transfer)
        postFinanceMovement(context, {
          id: line('-lender'),
          purseId: lenderId,
          copper: -principal,
          text: `${name}: loan advanced`,
          transfer,
        })
      postFinanceMovement(context, {
        id: line('-borrower'),
        purseId,
        copper: principal,
        text: `${name}: loan received`,
        transfer,
      })
      // Relies on the borrower's line being the last one posted. Another movement placed in
      // between would be marked as the loan instead.
      const received = context.draft.ledger.at(-1)
      if (!transfer && received) received.transactionType = 'loan'
      tellOfLoan(context, { ...terms, principal })
    }
    // The helper's sourceLoanId is dropped, and set again below only when a request was really
    // taken over. The sent terms come after the defaults and so win over them.
    const { sourceLoanId: _, ...debt } = debtFromLoanRequest({ id: loanId, purseId, copper: principal, note: name })
    finance.loans.push({
      ...debt,
      ...terms,
      id: loanId,
      ...(lenderId && { lenderName: nameOf(context, lenderId) }),
      ...(sourceLoanId !== undefined && { sourceLoanId }),
    })
    context.writeEvent({ summary: `Loan recorded: ${name}`, purseId })
  },
})

/** Both have other coins now. */
function tellOfLoan(
  context: CommandContext,
  loan: { purseId: string; lenderId: string; name: string; principal: number },
) {
  const { purseId, lenderId, name, principal } = loan
  const [borrower, lender] = [purseId, lenderId].map((id) => nameOf(context, id))
  const lent = lenderId ? `${lender} lent ${borrower}` : `${borrower} borrowed`
  const text = `${lent} ${formatCopper(principal)}: ${name}`
  for (const id of [lenderId, purseId]) writeNews(context, id, { money: true, text })
}

function nameOf({ before }: CommandContext, purseId: string): string {
  const purse = findById(before.purses, purseId)
  return purse ? publicName(before, purse) : hiddenName
}

export const financeTerms = defineCommand({
  kind: 'finance-terms',
  batchable: true,
  schema: z.object({
    loanId: id,
    terms: loanTermsSchema,
    /** The terms that were edited: what somebody else has changed since stays. */
    before: loanTermsSchema.optional(),
  }),
  describe: () => 'Change the terms of a loan',
  run(context, { loanId, terms: sent, before }) {
    const loan = financeForEdit(context).loans.find((candidate) => candidate.id === loanId) ?? refuse('Loan not found.')
    // With the edited terms at hand, only what the sender changed is applied, and other people's
    // changes stay. If both changed the same field, nothing is saved. Without them, the sent terms
    // replace everything.
    const terms =
      (before ? mergeUnlessClashing(before, sent, loanTermsOf(loan)) : sent) ??
      refuse('These loan terms changed elsewhere. Review them again; nothing was saved.')
    must(
      loan.purseId === terms.purseId && loan.lenderId === terms.lenderId,
      'Borrower and lender cannot change after a loan is recorded.',
    )
    // carriedOver is worked out before anything is assigned, so it still sees the old terms. It
    // comes last so that its values win: 15 days run under a 30-day period become 6 under a 7-day
    // one.
    Object.assign(loan, terms, carriedOver(loan, terms))
    context.writeEvent({ summary: `Loan terms updated: ${loan.name}`, purseId: loan.purseId })
  },
})

const repayment = z.object({
  loanId: id,
  copper: copper.min(1),
  /** How much had been paid back when this was decided. */
  paid: copper.optional(),
})

/** The borrower and the DM note the same coins in the same moment: they are paid once. */
function repaymentTerms(
  { journal }: CampaignTable,
  { loanId, copper: amount, paid }: z.output<typeof repayment>,
): Terms | undefined {
  const loan = findById(journal.finance?.loans ?? [], loanId)
  // Without a paid amount there is nothing to compare. A missing loan is left for repay to refuse.
  if (!loan || paid === undefined) return undefined
  const told = `${formatCopper(loan.principal + loan.interest)} is still owed. The ${formatCopper(amount)} wasn’t paid.`
  // Sets what is paid now against what the sender saw. After a repayment of 150, a command that
  // still says 0 is refused, and one that says 150 goes through.
  return { 'Some of this was paid back meanwhile.': [loan.paid, paid, { told }] }
}

export const financeRepay = defineCommand({
  kind: 'finance-repay',
  batchable: true,
  schema: repayment,
  describe: describeRepayment,
  terms: repaymentTerms,
  // The result isn't used: repay takes the finance state from the draft itself.
  run(context, command) {
    financeForEdit(context)
    repay(context, command)
  },
})

/** The borrower's own way to pay back. */
export const bankRepay = defineCommand({
  kind: 'bank-repay',
  forPlayers: true,
  batchable: true,
  schema: repayment,
  describe: describeRepayment,
  terms: repaymentTerms,
  run: repay,
})

function describeRepayment({ copper: amount, loanId }: { copper: number; loanId: string }): string {
  return `Repay ${formatCopper(amount)} · debt ${loanId}`
}

/**
 * Shared by both commands. All refusals in here come before the first movement is posted.
 */
function repay(context: CommandContext, command: { id: string; loanId: string; copper: number }): void {
  const { id: commandId, loanId, copper: amount } = command
  context.draft.journal.finance ??= emptyFinance()
  const { loans } = context.draft.journal.finance
  const place = loans.findIndex((candidate) => candidate.id === loanId)
  const loan = loans[place]
  // A missing loan gets the same refusal as a sum above principal and interest together. Paying
  // exactly what is owed is allowed.
  if (!loan || amount > loan.principal + loan.interest) refuse('Repayment exceeds the outstanding debt.')
  const { name, purseId, lenderId, due } = loan
  context.ownPurse(purseId)
  // Downtime pays instalments on the same loans, so a repayment in between would change what a
  // pending plan was worked out from.
  must(!hasPendingDowntime(context.before), 'The DM must settle or cancel pending downtime before repayment.')
  const transfer = lenderId !== ''
  postFinanceMovement(context, {
    id: commandId,
    purseId,
    copper: -amount,
    text: `${name}: manual repayment`,
    transfer,
  })
  if (transfer)
    postFinanceMovement(context, {
      id: derivedId(commandId, '-lender'),
      purseId: lenderId,
      copper: amount,
      text: `${name}: repayment received`,
      transfer,
    })
  // Coins paid by hand also count towards the instalment that is due, never below zero: with 100
  // due, paying 150 leaves 0.
  loans[place] = { ...payDebt({ ...loan }, amount), due: Math.max(0, due - amount) }
  context.writeEvent({ summary: `Loan repaid: ${name}`, purseId })

  const to = transfer ? ` to ${nameOf(context, lenderId)}` : ''
  const text = `${nameOf(context, purseId)} paid back ${formatCopper(amount)}${to}: ${name}`
  // With a lender in the campaign both sides are addressed, otherwise only the borrower.
  for (const id of transfer ? [purseId, lenderId] : [purseId]) tellOwners(context, id, text)
}
