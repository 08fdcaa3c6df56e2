/*
 * Collects a purse, an amount and a note, and sends them as one payment request. The fields write
 * into a draft; send() turns that draft into a command and, once it has gone through, clears the
 * draft and puts the form away. The same form serves both seats: in a sheet for the DM, plain in
 * the page for a player.
 */
import { toast } from '#platform/toasts.ts'
import { runCommand, tellOutcome } from '#ledger/run.ts'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useFinanceReadiness } from '#ledger/use-finance-readiness.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { confirmDiscard } from '#platform/dialogs.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { useAction } from '#shell/use-action.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { LongTextField } from '#ui/controls/text-field.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { RowSheet } from '#ui/lists/rows-with-sheet.tsx'
import { CoinAmountField } from '#ui/money/coin-amount-field.tsx'
import { chosenOrOnly } from '#ui/controls/chosen-or-only.ts'
import { SelectField } from '#ui/controls/select.tsx'

/** Where links to the form lead. */
export const paymentFormId = 'request-payment'

/**
 * The draft and the question about discarding it use the same words for the same thing.
 */
const subject = 'payment request'

interface PaymentRequestFormProps {
  purses: readonly Purse[]
  /** Puts the form away: the DM has it in a sheet beside the requests, and players always see theirs. */
  onClose?: () => void
}

/** Asks the DM to let a purse pay for something, or notes such an expense for later. */
export function PaymentRequestForm({ purses, onClose }: PaymentRequestFormProps) {
  // The seat isn't read here: whoever passes onClose gets the DM's wording and the sheet.
  const dm = onClose !== undefined
  const edit = useDraft<{ chosen: string; note: string; amount?: number | undefined }>({
    form: 'payment-request',
    subject,
    // The amount is left out, not set to 0, so an untouched field is undefined and send() stops at
    // it.
    blank: () => ({ chosen: '', note: '' }),
  })
  const { chosen, amount, note } = edit.draft
  const { isBusy, report } = useAction()
  const { locked } = useFinanceReadiness()
  useAddressed(paymentFormId)
  // Use this purse and not `chosen`, which stays empty until somebody picks one.
  const purse = chosenOrOnly(purses, chosen)
  // The id is tied to what is asked, so a changed purse, amount or note isn't sent as a repeat of
  // the earlier request.
  const { commandId, renew } = useCommandId([purse?.id, amount, note].join('|'))

  async function send(): Promise<void> {
    // The button isn't disabled for a missing purse or amount, so both are caught here.
    if (isBusy || !purse || amount === undefined) return
    // Blanks alone would count as text. The note itself is sent as typed, not trimmed.
    if (!note.trim()) {
      toast.error('Write what this payment is for.')
      return
    }
    // If the command throws, the steps after it are skipped: the draft, the id and the sheet
    // remain for another try.
    await report(async () => {
      const request = { purseId: purse.id, copper: amount, note }
      const outcome = await runCommand({ kind: 'payment-request', id: commandId, ...request })
      tellOutcome(outcome, 'Payment request recorded for DM review.')
      renew()
      edit.discard()
      onClose?.()
    }, 'Could not save')
  }

  const close = async () => {
    // An untouched form closes without a question; a refusal leaves everything as it was.
    if (edit.isDirty && !(await confirmDiscard([subject]))) return
    edit.discard()
    onClose?.()
  }

  const form = (
    <Form id={paymentFormId} className="grid max-w-xl scroll-mt-24 gap-3" onSend={send}>
      {!dm && <h3 className="subheading">Request approval to spend coins</h3>}
      <p className="small hint">
        {dm
          ? 'Record a proposed expense from the selected character or party fund, then approve or deny it in Review Inbox. This queues an expense; it does not send a payment demand to a player.'
          : 'Enter an expense such as an inn bill or service. Approval spends these coins once. Use the Market to buy shop items.'}
      </p>
      <SelectField
        label="Who pays"
        required
        prompt="Choose a purse"
        options={purses}
        value={purse?.id}
        onChange={(id) => edit.change({ chosen: id })}
      />
      <CoinAmountField
        label="Payment amount in copper"
        nullable
        min={1}
        {...edit.field('amount')}
        disabled={isBusy || locked}
      />
      <LongTextField
        label="Payment description"
        required
        rows={2}
        maxLength={1000}
        placeholder="What is this payment for?"
        {...edit.field('note')}
      />
      <DraftNotice of={edit} />
      <Button type="submit" className="justify-self-start" disabled={isBusy || locked || purses.length === 0}>
        {dm ? 'Queue payment' : 'Submit request'}
      </Button>
    </Form>
  )
  if (!dm) return form
  return (
    <RowSheet title="Queue a character payment for approval" onClose={() => void close()}>
      {form}
    </RowSheet>
  )
}
