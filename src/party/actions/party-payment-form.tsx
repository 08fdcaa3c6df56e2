/*
 * Posts one signed amount of copper to one purse with a note: plus for money that comes in, minus
 * for money that goes out. The amount and note live in a draft, while the purse and the ids of
 * received payments are component state. Both buttons first run the browser's check of the form
 * and then `send`, which posts under the command id of its own direction. After a success the id
 * is renewed and the draft discarded. The ids of receipts go on to `ReceivedCoins`.
 */
import { type KeyboardEvent, useState } from 'react'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { readMoney } from '#model/base/money/read-money.ts'
import { defaultPartyFundId } from '#model/rules/party/party-funds.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { useAction } from '#shell/use-action.ts'
import { Button } from '#ui/controls/button.tsx'
import { chosenOrOnly } from '#ui/controls/chosen-or-only.ts'
import { TextField } from '#ui/controls/text-field.tsx'
import { DialogFoot } from '#ui/dialogs/themed-dialog.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { MoneyField } from '#ui/money/money-input.tsx'
import { ReceivedCoins } from '../split/received-coins.tsx'
import type { LinkedActionProps } from './party-actions.ts'

/** Money that a purse pays to the world, or gets from it. */
export function PartyPaymentForm({ purses, purseId, onStart, onDone }: LinkedActionProps) {
  const [chosen, setChosen] = useState(purseId ?? '')
  const edit = useDraft({ form: 'party-payment', subject: 'payment', blank: () => ({ amount: '', note: '' }) })
  const { amount, note } = edit.draft
  const { isBusy, whileBusy } = useAction()
  const [isUndecided, setUndecided] = useState(false)
  const [receivedIds, setReceivedIds] = useState<readonly string[]>([])
  const { post } = useLedgerActions()
  const fundId = useLedgerValue((table) => defaultPartyFundId(table))
  const purse = chosenOrOnly(purses, chosen, fundId)
  // Both command ids hang on this key. Blanks at the ends don't count, so "5 gp" and "5 gp " are
  // one payment, but another purse, amount or note makes another.
  const inputs = [purse?.id, amount.trim(), note.trim()].join('|')
  // The same amount out and back in are two payments.
  const paying = useCommandId(`pay|${inputs}`)
  const receiving = useCommandId(`receive|${inputs}`)
  // A bare number is read as gold: "5" is 500 copper. A sum of 0 gets a message of its own below.
  const { copper } = readMoney(amount, 'gp')

  const send = async (sign: 1 | -1) => {
    // The buttons stay enabled while a payment is on its way, so a second press is dropped here. A
    // note of mere blanks passes the browser's `required` and is stopped here, too.
    if (isBusy || !purse || !copper || !note.trim()) return
    const { commandId, renew } = sign < 0 ? paying : receiving
    setUndecided(false)
    if (await whileBusy(() => post(purse.id, copper * sign, note, { commandId }))) {
      // Without a new id, the same payment made again on purpose would go out under the id already
      // used. After a failure the id stays, so that a further press repeats the same command.
      renew()
      // Receipts in a row add up, and a payment out empties the list.
      setReceivedIds(sign > 0 ? [...receivedIds, commandId] : [])
      edit.discard()
    }
  }
  // Neither button sends the form: Enter can't know which way the money goes.
  const ask = (event: KeyboardEvent) => event.key === 'Enter' && setUndecided(true)
  // A button that was disabled meanwhile would lose the focus.
  const button = (label: string, sign: 1 | -1) => (
    <Button
      variant="secondary"
      onClick={({ currentTarget }) => currentTarget.form?.reportValidity() && void send(sign)}
    >
      {label}
    </Button>
  )
  return (
    // oxlint-disable-next-line react/forbid-elements -- nothing sends this one
    <form className="grid gap-3" aria-busy={isBusy}>
      <SelectField
        label="Purse"
        required
        aria-label="Funds for the payment"
        options={purses}
        value={purse?.id}
        onChange={setChosen}
      />
      <MoneyField
        label="Amount"
        hint={copper ? `= ${formatCopper(copper)}` : 'A number alone counts gold.'}
        aria-label="Payment amount"
        placeholder="Amount, 5 gp"
        data-autofocus
        required
        onKeyDown={ask}
        fault={copper === 0 && 'Enter at least 1 cp.'}
        {...edit.field('amount')}
      />
      <TextField
        label="Note"
        aria-label="Payment note"
        placeholder="What it was for"
        required
        onKeyDown={ask}
        maxLength={500}
        {...edit.field('note')}
      />
      <ReceivedCoins lineIds={receivedIds} onStart={onStart} onDone={onDone} />
      <DialogFoot>
        <DraftNotice of={edit} />
        {isUndecided && (
          <p role="status" className="small mr-auto max-sm:basis-full">
            Did the money come in or go out?
          </p>
        )}
        {button('Receive funds', 1)}
        {button('Pay funds', -1)}
      </DialogFoot>
    </form>
  )
}
