/*
 * Takes a loan from the wish to the decision. Asking gives an edit that adds a pending loan and a
 * message to the DM; deciding runs a device command and adds its own message to the same change.
 * Both steps can be sent again without a second effect, because the loan's id and status show what
 * has been done and the message ids derive from the loan's id.
 */
import { derivedId } from '#model/base/derived-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { must, refuse } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { LoanRecord } from '#model/records/lists/loan-record.ts'
import { randomId } from '#contract/cryptography.ts'
import { localActor } from '../device/seat.ts'
import type { CampaignEdit } from '../rules/apply-edit.ts'
import { appendMessages } from './message-edits.ts'
import { runDeviceCommand } from './run-command.ts'

interface LoanWish extends Pick<LoanRecord, 'purseId' | 'copper' | 'note'> {
  /** The same id asks once, however often it is sent. */
  requestId?: string
}

/** Asks the DM for a loan, and tells so in the character's messages. */
export function requestLoan({ purseId, copper, note, requestId = randomId() }: LoanWish): CampaignEdit {
  return (context) => {
    // Rounded and trimmed before anything is compared: a repeat of " A boat " has to match the "A
    // boat" that was stored the first time.
    const wish = { purseId, copper: Math.round(copper), note: note.trim() }
    must(Number.isSafeInteger(wish.copper) && wish.copper > 0, 'Enter how much to borrow in whole copper.')
    must(wish.note, 'Write what the loan is for.')
    const purse = context.before.purses.find(({ id }) => id === purseId) ?? refuse('This account no longer exists.')
    const known = context.before.loans.find(({ id }) => id === requestId)
    // A repeat ends here with nothing written, whatever the loan's status is by now. The same id
    // with another purse, amount or note is refused.
    if (known) {
      const same = known.purseId === purseId && known.copper === wish.copper && known.note === wish.note
      return must(same, 'That loan request ID already identifies a different request.')
    }
    const at = context.now
    context.draft.loans.push({ id: requestId, at, purseName: purse.name, status: 'pending', ...wish })
    const text = `${purse.name} asked for a loan of ${formatCopper(wish.copper)}. ${wish.note}`
    // One request gives one message id, and appendMessages leaves out ids that the campaign
    // already holds.
    const id = derivedId(requestId, '-request-note')
    appendMessages([{ id, at, from: 'player', to: 'dm', purseId, text }])(context)
  }
}

/** Grants or denies a loan once, and tells the character; one that was decided already stays as it is. */
export async function decideLoan(loanId: string, status: 'approved' | 'denied'): Promise<CampaignTable> {
  must(localActor().role === 'dm', 'Only the DM can approve or deny loans.')
  const waiting = ({ loans }: CampaignTable) => loans.find((loan) => loan.id === loanId && loan.status === 'pending')
  return runDeviceCommand(
    { kind: 'decision', loanId, status },
    {
      // Once the loan isn't pending, a second decision is skipped, even the opposite one. An
      // unknown id is skipped as well.
      skip: (table) => !waiting(table),
      amend(context) {
        const { purseId, copper } = context.before.loans.find(({ id }) => id === loanId) ?? refuse('Loan not found.')
        const text = `Loan of ${formatCopper(copper)} ${status}.`
        const id = derivedId(loanId, '-decision-note')
        appendMessages([{ id, at: context.now, from: 'dm', to: 'dm', purseId, text }])(context)
      },
    },
  )
}
