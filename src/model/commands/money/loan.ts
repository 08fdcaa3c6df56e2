/*
 * Handles a bank loan in two steps: a character's request is only stored as pending, and the DM's
 * decision pays it out or turns it down. An approval changes the purse, the ledger and the
 * campaign's finance records together, so that the coins and the debt appear at once.
 */
import { formatCopper } from '../../base/money/money-text.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { copper, id } from '../../records/fields.ts'
import { debtFromLoanRequest } from '../../records/finance/finance-loan.ts'
import { emptyFinance } from '../../records/finance/finance-state.ts'
import { bankTermsFor } from '../../rules/services/bank-loans.ts'
import { defineCommand } from '../define-command.ts'

/** A character asks the bank for money. */
export const loan = defineCommand({
  kind: 'loan',
  forPlayers: true,
  schema: z.object({ purseId: id, copper: copper.min(1), note: z.string().trim().min(1).max(1000) }),
  describe: ({ copper: amount, purseId }) => `Request ${formatCopper(amount)} loan · character ${purseId}`,
  run(context, { id: requestId, purseId, copper: amount, note }) {
    const purse = context.ownPurse(purseId)
    // The command's id becomes the request's, and the decision looks it up by that, so it must be
    // unique.
    must(
      !context.before.loans.some((request) => request.id === requestId),
      'That loan request ID already identifies a different request.',
    )
    context.draft.loans.push({
      id: requestId,
      at: context.now,
      purseId,
      purseName: purse.name,
      ...context.askerFor(purseId),
      copper: amount,
      note,
      status: 'pending',
    })
  },
})

/** The DM grants the money, and the debt is kept with the campaign's other agreements. */
export const loanDecision = defineCommand({
  kind: 'decision',
  answers: 'loan',
  schema: z.object({ loanId: id, status: z.enum(['approved', 'denied']) }),
  describe: () => 'Decide about a loan',
  run(context, { loanId, status }) {
    const request = context.find('loans', loanId) ?? refuse('Loan request not found.')
    // Only a pending request can be decided, which keeps a second approval from paying out again.
    must(request.status === 'pending', 'This loan has already been decided.')
    request.status = status
    // A denial ends here: the request stays with its new status, and neither coins nor a debt
    // follow.
    if (status === 'denied') return
    context.changeCoins(request.purseId, request.copper)
    context.writeLedgerLine({
      purseId: request.purseId,
      summary: 'Finance: Loan approved',
      copper: request.copper,
      transactionType: 'loan',
      ...context.spentBy(request.purseId, request.askedBy),
    })
    // A campaign may have no finance records yet; they have to exist before the debt is added.
    context.draft.journal.finance ??= emptyFinance()
    context.draft.journal.finance.loans.push({
      ...debtFromLoanRequest(request),
      ...bankTermsFor(context.before, request.note),
    })
  },
})
