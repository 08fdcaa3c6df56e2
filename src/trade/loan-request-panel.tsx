/*
 * Lets a player ask the DM for a loan, either in general or on the terms of a bank given by its
 * id. The panel looks up the purses of the seat and the bank in the ledger, then hands the form an
 * opening text that names the bank. The form keeps amount, purse and reason in a draft, checks
 * them on sending and passes a command to the ledger. No money moves here: the request waits as
 * pending, and the confirmation stays in sight while the ledger holds it in that state.
 */
import { useState } from 'react'
import { useFinanceReadiness } from '#ledger/use-finance-readiness.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { type ToldOutcome, useOutcomeText } from '#ledger/use-outcome-text.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { findById } from '#model/base/index-of-id.ts'
import { readMoney } from '#model/base/money/read-money.ts'
import type { ServiceProvider } from '#model/records/places/service-provider.ts'
import { periodText } from '#model/base/text.ts'
import { bankerNameOf, loanRequestNote } from '#model/rules/services/bank-loans.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { useAction } from '#shell/use-action.ts'
import { Button } from '#ui/controls/button.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { Form } from '#ui/controls/form.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { chosenOrOnly } from '#ui/controls/chosen-or-only.ts'
import { MoneyField } from '#ui/money/money-input.tsx'
import { SelectField } from '#ui/controls/select.tsx'

/** Asks the DM for a loan, starting from a bank's terms where the user comes from one. */
export function LoanRequestPanel({ bankProviderId }: { bankProviderId?: string | undefined }) {
  const { purseIds } = useSeat()
  // An empty list stands for both a ledger without a value yet and a seat without purses; either
  // way the panel shows a sentence in place of the form.
  const purses = useLedgerValue((table) => table.purses)?.filter(({ id }) => purseIds.includes(id)) ?? []
  // Both the kind and the id have to match. Without an id, or with one of another kind of
  // provider, `bank` is undefined and the panel falls back to a general request with an empty
  // opening.
  const bank = useLedgerValue((table) =>
    table.journal.services?.providers.find(({ id, kind }) => kind === 'bank' && id === bankProviderId),
  )
  const bankerName = useLedgerValue((table) => bank && bankerNameOf(table, bank)) ?? ''
  // The form is keyed by the bank's id, so going from one bank to another mounts a new form, with
  // no purse, fault or message left over from the last one.
  return (
    <section className="grid gap-3">
      <h2 className="heading scroll-mt-24" id="apply-loan">
        Apply for a loan
      </h2>
      <p className="small hint">Request a loan from the DM. Funds are added only after the loan is approved.</p>
      {bank && <BankTerms bank={bank} bankerName={bankerName} />}
      {purses.length === 0 ? (
        <p>There is no character to borrow for.</p>
      ) : (
        <LoanRequestForm
          key={bank?.id}
          purses={purses}
          bankId={bank?.id}
          opening={bank ? loanRequestNote(bank, bankerName) : ''}
        />
      )}
    </section>
  )
}

function BankTerms({ bank: { name, link }, bankerName }: { bank: ServiceProvider; bankerName: string }) {
  // The rate is in basis points: 250 is shown as 2.5%. A `maxCopper` of 0 means that no upper
  // limit is mentioned, and a bank without loan terms leaves out the whole bracket.
  const loan = link?.loan
  return (
    <p className="small">
      From <strong>{name}</strong> · opened from {bankerName || 'the bank'}. The note names the bank, and the DM’s
      approval starts from its terms
      {loan &&
        ` (${loan.rateBps / 100}% ${loan.compound ? 'compound' : 'simple'} every ${periodText(loan.periodDays)}${
          loan.maxCopper > 0 ? `, up to ${formatCopper(loan.maxCopper)}` : ''
        })`}
      . The DM can still change them.
    </p>
  )
}

interface LoanRequestFormProps {
  purses: readonly { id: string; name: string }[]
  bankId: string | undefined
  /** What the reason begins with. */
  opening: string
}

/**
 * Without a bank the id becomes `any`, which gives general requests a draft of their own beside
 * the drafts for each bank.
 */
function LoanRequestForm({ purses, bankId = 'any', opening }: LoanRequestFormProps) {
  const { askLoan } = useLedgerActions()
  const { locked } = useFinanceReadiness()
  const edit = useDraft({
    form: `loan-request/${bankId}`,
    subject: 'loan request',
    // The reason starts out filled with the opening, so the user writes on after the bank's name.
    blank: () => ({ chosen: '', amount: '', reason: opening }),
  })
  const { chosen, amount, reason } = edit.draft
  const { isBusy, fault, setFault, carryOut } = useAction()
  const [told, setTold] = useState<ToldOutcome & { loanId: string }>()
  // A loan that isn't found has no status, which also differs from `pending` and so counts as
  // decided. Hence no message shows before the first request, and it goes away once the DM
  // approves or declines. The `false` is for a ledger that gives no value at all.
  const isDecided = useLedgerValue(({ loans }) => findById(loans, told?.loanId ?? '')?.status !== 'pending') ?? false
  const done = useOutcomeText(isDecided ? undefined : told)
  // The id is tied to what the request says, for example `p1|50 gp|New sails`. It also serves as
  // the loan's id in `told`, which is how the pending loan is found again.
  const { commandId, renew } = useCommandId([chosen, amount, reason].join('|'))
  const purse = chosenOrOnly(purses, chosen)
  // Wraps the draft's own change so that a correction clears the last fault. The inputs below and
  // the purse choice both go through it.
  const change: typeof edit.change = (changes) => {
    setFault('')
    edit.change(changes)
  }

  const { field } = inputsFor(edit.draft, change)
  async function send(): Promise<void> {
    // Repeats the condition that disables the button, so that a submit arriving some other way
    // does nothing either.
    if (isBusy || locked) return
    setTold(undefined)
    const { copper } = readMoney(amount, 'gp')
    // A missing amount and an amount of 0 are refused alike, since both are falsy. The draft is
    // left as it is.
    if (!purse || !copper || !reason.trim()) {
      setFault('Enter a positive coin amount and explain what the loan is for. Your draft is retained.')
      return
    }
    // Whoever writes their own reason over the bank's name still asks for what that bank lends at.
    const note = reason.startsWith(opening.trim()) ? reason : `${opening}${reason}`
    // The order matters: if `askLoan` throws, nothing after it runs, so the draft and the command
    // id stay for another try. After a success the id is renewed, and only then is the draft
    // dropped.
    await carryOut(async () => {
      const outcome = await askLoan(commandId, purse.id, copper, note.trim())
      setTold({ ...outcome, text: 'Loan request recorded; funds wait for DM approval.', loanId: commandId })
      renew()
      edit.discard()
    }, 'Could not request loan.')
  }

  return (
    <Form className="grid max-w-xl gap-3" onSend={send}>
      <div className="grid grid-cols-[repeat(auto-fit,minmax(min(9rem,100%),1fr))] gap-3">
        <SelectField
          label="Borrow for"
          required
          options={purses}
          value={purse?.id}
          onChange={(id) => change({ chosen: id })}
        />
        <MoneyField label="Loan amount" placeholder="50 gp" {...field('amount')} />
      </div>
      <TextField label="Loan reason" placeholder="What it is for" maxLength={1000} {...field('reason')} />
      <DraftNotice of={edit} />
      <ErrorLine>{fault}</ErrorLine>
      {done && <p role="status">{done}</p>}
      <Button type="submit" variant="secondary" className="justify-self-start" disabled={isBusy || locked}>
        Request loan
      </Button>
    </Form>
  )
}
